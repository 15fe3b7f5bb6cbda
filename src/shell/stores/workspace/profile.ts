/*
 * Loads three independent parts of the profile at once and stores them in a single write, together
 * with the error or null.
 */
import type { EngineClient } from '../../../engine/client/EngineClient';
import { getSkillBurgers } from '../../../engine/endpoints/skills';
import { getPublishedApps, getTeamMap } from '../../../engine/endpoints/team';
import { engineErrorText } from '../../../engine/errorTexts';
import type { DataStore } from '../dataStore';
import type { WorkspaceStore, WorkspaceValues } from '../types';

export function createProfileActions(
  api: EngineClient,
  store: DataStore<WorkspaceValues>,
): Pick<WorkspaceStore, 'loadProfileData'> {
  return {
    /** Shows all parts that could be loaded, even if another part has failed. */
    async loadProfileData() {
      const write = store.beginWrite('profile');
      const results = await Promise.allSettled([
        getTeamMap(api).then((teamMap) => ({ teamMap })),
        getPublishedApps(api).then((publishedApps) => ({ publishedApps })),
        getSkillBurgers(api).then((skillBurgers) => ({ skillBurgers })),
      ]);
      // The first failure in the order of the list, not in time. If the apps fail with 429 and the
      // skills with 500, the text is about the 429.
      const failed = results.find((result) => result.status === 'rejected');
      const read = results.map((result) => (result.status === 'fulfilled' ? result.value : {}));
      // A failed part adds no key here, so the store keeps its earlier value.
      write(
        Object.assign({ profileError: failed ? engineErrorText(failed.reason) : null }, ...read),
      );
    },
  };
}
