import { useEffect, useEffectEvent, useState } from 'react';
import {
  getProviderTerminalAuth,
  startProviderTerminalAuth,
} from '../../../engine/endpoints/providerSignIn';
import { refreshProviderModels } from '../../../engine/endpoints/providers';
import { useI18n } from '../../../i18n/I18nProvider';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import type { WayProps } from '../dialogs/ways';
import { lookAgain } from './lookAgain';
import { signInStartErrorText } from './signInRules';

const LOOK_EVERY = 3000;
const GIVE_UP_AFTER = 10 * 60_000;

/** A sign-in that the user finishes in a terminal of the engine's computer. */
export function useTerminalSignIn({
  instance: { instanceId },
  action,
  apply,
}: Omit<WayProps, 'onClose'>) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { api } = engine;
  const { run, setError } = action;
  const [isWaiting, setWaiting] = useState(false);

  const end = useEffectEvent((isSignedIn: boolean) => {
    setWaiting(false);
    if (!isSignedIn) {
      return setError(
        t('Вход через Terminal не подтверждён за 10 минут. Его можно начать ещё раз.'),
      );
    }
    void run('connect', async () => {
      await refreshProviderModels(api, instanceId);
      await apply();
    });
  });
  useEffect(() => {
    if (!isWaiting) return;
    const lastLook = Date.now() + GIVE_UP_AFTER;
    return lookAgain({
      firstWait: LOOK_EVERY,
      ask: async () =>
        Date.now() > lastLook ? null : (await getProviderTerminalAuth(api, instanceId)).signedIn,
      onSeen(isSignedIn) {
        if (isSignedIn === false) return LOOK_EVERY;
        end(isSignedIn === true);
        return null;
      },
      onFailure: () => LOOK_EVERY,
    });
  }, [isWaiting, api, instanceId]);

  const start = () =>
    run('signIn', async () => {
      try {
        await startProviderTerminalAuth(api, instanceId);
      } catch (error) {
        return setError(signInStartErrorText(error));
      }
      setWaiting(true);
      engine.setNotice(
        t(
          'Terminal открыт на компьютере, где запущен Tolva. Завершите вход там; эта страница сама проверит результат.',
        ),
      );
    });
  return { isWaiting, start };
}
