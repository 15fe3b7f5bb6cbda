/*
 * Builds two sign-out actions that clear the data of the person only once the remote side has
 * ended the session. The engine sign-out then checks the session again, while the cloud sign-out
 * puts the page into the pairing phase.
 */
import { engineErrorText } from '../../../engine/errorTexts';
import { logout } from '../../../engine/signIn';
import type { InnerContext } from '../context';

/** `clearPerson` removes the data of the signed-out person from the page. */
export function createSignOutActions(
  { api, core, actions }: InnerContext,
  cloudLogout: () => Promise<{ ok: boolean; status: number }>,
  clearPerson: () => void,
) {
  return {
    async logout(): Promise<boolean> {
      try {
        await logout(api);
      } catch (error) {
        core.set({ notice: engineErrorText(error) });
        return false;
      }
      clearPerson();
      await actions.checkSession();
      return true;
    },

    async cloudLogout(): Promise<boolean> {
      const { ok, status } = await cloudLogout();
      // A 401 counts as already signed out, so the data is still cleared. Another failure, such as
      // a 500, changes nothing here and returns false.
      if (!ok && status !== 401) return false;
      clearPerson();
      core.set({ authPhase: 'pairing' });
      return true;
    },
  };
}
