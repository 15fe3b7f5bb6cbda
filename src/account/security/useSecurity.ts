/*
 * Holds the state behind the security settings: the loaded passkey status, a started authenticator
 * setup and fresh backup codes. Actions go through one of two runners, one for adding a passkey
 * and one for the rest, because their errors are shown differently. A successful change reloads
 * the status, which an effect then reports to the listener.
 */
import { useEffect, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { useAction } from '../../shell/kit/useAction';
import { useQuery } from '../../shell/kit/useQuery';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { getPasskeyErrorCode } from '../passkeys/callPasskeyApi';
import { listPasskeys, type PasskeyStatus } from '../passkeys/listPasskeys';
import { passkeySupportHere } from '../passkeys/passkeySupport';
import { registerPasskey } from '../passkeys/registerPasskey';
import { passkeyOfferMemory } from './passkeyOfferRules';
import { disableTotp, revokePasskey, setupTotp, verifyTotp } from './securityApi';
import { securityErrorText } from './securityErrors';

export type StatusListener = (status: PasskeyStatus | null) => void;

/**
 * The sign-in methods of the account and the actions that change them. Runs one action at a time.
 */
export function useSecurity(onStateChange: StatusListener | undefined) {
  const { t } = useI18n();
  const { api } = useWorkspace().engine;
  const { answer: status, error, isLoading, reload: load } = useQuery('', () => listPasskeys(api));
  const action = useAction(securityErrorText);
  // The form shows these errors by their code.
  const adding = useAction(getPasskeyErrorCode);
  // The link contains the secret and lives only in this state, so it is gone when the component
  // unmounts.
  const [setupUri, setSetupUri] = useState<string | null>(null);
  const [backupCodes, setBackupCodes] = useState<string[]>([]);

  useEffect(() => {
    // Nothing is reported while loading. After an error the listener gets null, even if an earlier
    // status is still held. A listener created anew on each render would be called after each
    // render, so callers should pass a stable one.
    if (!isLoading) onStateChange?.(error === null ? status : null);
  }, [status, error, isLoading, onStateChange]);

  function reload(): void {
    action.setError(null);
    load();
  }
  function act(name: string, work: () => Promise<unknown>, success?: string) {
    // Clears the other runner, so that an old error from adding does not stand beside the new
    // result; `add` does the same in reverse.
    adding.clear();
    return action.run(name, work, success);
  }
  async function change(name: string, work: () => Promise<unknown>, success: string) {
    const isDone = await act(name, work, success);
    // Only after success, because `reload` clears the action's error and would wipe the message of
    // a failed change.
    if (isDone) reload();
    return isDone;
  }

  return {
    status,
    support: passkeySupportHere(status?.rpId),
    hasFailed: error !== null,
    isLoading,
    reload,
    action,
    adding,
    isBusy: action.running !== null || adding.running !== null,
    setupUri,
    backupCodes,

    async add(label: string, code: string) {
      action.clear();
      const isDone = await adding.run(
        'add',
        () => registerPasskey(api, label, { rpId: status?.rpId, code }),
        t('Passkey добавлен. Теперь можно входить без одноразового кода.'),
      );
      if (isDone) {
        // `usePasskeyOffer` watches this value, so an offer that is open at this moment
        // disappears.
        passkeyOfferMemory.set('enabled');
        // The engine now requires the new passkey for the setup of an authenticator app, so a
        // started setup is invalid.
        setSetupUri(null);
        reload();
      }
      return isDone;
    },
    revoke: (id: string, code: string) =>
      change(
        `revoke:${id}`,
        () => revokePasskey(api, id, code),
        t('Passkey отозван. Запись о нём осталась в истории безопасности.'),
      ),

    // Uses `act` without a reload: this step only fetches the link, and `connectApp` completes the
    // setup with a code.
    setUpApp: () => act('totp:setup', async () => setSetupUri(await setupTotp(api))),
    connectApp: (code: string) =>
      change(
        'totp:verify',
        async () => {
          // If the code is refused, neither setter runs, so the link stays and another code can be
          // tried.
          setBackupCodes(await verifyTotp(api, code));
          setSetupUri(null);
        },
        t('Приложение-аутентификатор подключено. Сохраните резервные коды в менеджере паролей.'),
      ),
    disconnectApp: (code: string) =>
      change(
        'totp:disable',
        async () => {
          await disableTotp(api, code);
          // Comes after the request, so that a failed attempt does not take the backup codes off
          // the screen.
          setBackupCodes([]);
        },
        t('Приложение-аутентификатор отключено. История безопасности сохранена.'),
      ),
  };
}

export type Security = ReturnType<typeof useSecurity>;
