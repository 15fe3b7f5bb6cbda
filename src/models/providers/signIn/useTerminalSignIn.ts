/*
 * Starts a sign-in in a terminal through the engine, then asks every 3 seconds whether it has
 * succeeded. isWaiting links the two halves: start sets it, which lets the effect begin polling,
 * and end clears it on success or timeout.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import {
  getProviderTerminalAuth,
  startProviderTerminalAuth,
} from '../../../engine/endpoints/providerSignIn';
import { refreshProviderModels } from '../../../engine/endpoints/providers';
import { useI18n } from '../../../i18n/I18nProvider';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import type { ConnectionMethodProps } from '../dialogs/connectionMethod';
import { pollUntilDone } from './pollUntilDone';
import { signInStartErrorText } from './signInRules';

const POLL_INTERVAL_MS = 3000;
const TIMEOUT_MS = 10 * 60_000;

/** Signs in through a terminal on the engine's computer. */
export function useTerminalSignIn({
  instance: { instanceId },
  action,
  apply,
}: Omit<ConnectionMethodProps, 'onClose'>) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { api } = engine;
  const { run, setError } = action;
  const [isWaiting, setWaiting] = useState(false);

  // An effect event, so that it uses the current action and apply without being a dependency.
  // Otherwise a new render could restart the effect and push the deadline back.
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
    // Set once for each wait, so failed looks do not extend it.
    const deadline = Date.now() + TIMEOUT_MS;
    return pollUntilDone({
      initialDelayMs: POLL_INTERVAL_MS,
      // Three outcomes share one value: true is signed in, false is not yet, and null means the
      // time is up and no request was made. An answer to a request sent just before the deadline
      // still counts.
      load: async () =>
        Date.now() > deadline ? null : (await getProviderTerminalAuth(api, instanceId)).signedIn,
      onResult(isSignedIn) {
        if (isSignedIn === false) return POLL_INTERVAL_MS;
        end(isSignedIn === true);
        return null;
      },
      // Errors are ignored and retried. This cannot go on forever, because load stops asking after
      // the deadline and returns null.
      onFailure: () => POLL_INTERVAL_MS,
    });
  }, [isWaiting, api, instanceId]);

  const start = () =>
    run('signIn', async () => {
      try {
        await startProviderTerminalAuth(api, instanceId);
      } catch (error) {
        return setError(signInStartErrorText(error));
      }
      // Reached only if the terminal was started, as the catch above returns first.
      setWaiting(true);
      engine.setNotice(
        t(
          'Terminal открыт на компьютере, где запущен Tolva. Завершите вход там; эта страница сама проверит результат.',
        ),
      );
    });
  return { isWaiting, start };
}
