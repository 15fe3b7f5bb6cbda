import { useEffect, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { useAction } from '../../shell/kit/useAction';
import { useQuery } from '../../shell/kit/useQuery';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { passkeyFailureCode } from '../passkeys/askPasskeys';
import { listPasskeys, type PasskeyStatus } from '../passkeys/listPasskeys';
import { passkeySupportHere } from '../passkeys/passkeySupport';
import { registerPasskey } from '../passkeys/registerPasskey';
import { passkeyOfferMemory } from './passkeyOffer';
import { disableTotp, revokePasskey, setupTotp, verifyTotp } from './securityCalls';
import { securityErrorText } from './securityErrors';

export type StateListener = (status: PasskeyStatus | null) => void;

/** How the user proves who they are, and what they may change about it, one thing at a time. */
export function useSecurity(onStateChange: StateListener | undefined) {
  const { t } = useI18n();
  const { api } = useWorkspace().engine;
  const { answer: status, error, isLoading, reload } = useQuery('', () => listPasskeys(api));
  const action = useAction(securityErrorText);
  // Its failures stand in the form, by their code.
  const adding = useAction(passkeyFailureCode);
  const [setupUri, setSetupUri] = useState<string | null>(null);
  const [backupCodes, setBackupCodes] = useState<string[]>([]);

  useEffect(() => {
    if (!isLoading) onStateChange?.(error === null ? status : null);
  }, [status, error, isLoading, onStateChange]);

  function act(name: string, work: () => Promise<unknown>, success?: string) {
    adding.clear();
    return action.run(name, work, success);
  }
  async function change(name: string, work: () => Promise<unknown>, success: string) {
    const isDone = await act(name, work, success);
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
        passkeyOfferMemory.set('enabled');
        // From now on the engine wants the passkey for it.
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

    setUpApp: () => act('totp:setup', async () => setSetupUri(await setupTotp(api))),
    connectApp: (code: string) =>
      change(
        'totp:verify',
        async () => {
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
          setBackupCodes([]);
        },
        t('Приложение-аутентификатор отключено. История безопасности сохранена.'),
      ),
  };
}

export type Security = ReturnType<typeof useSecurity>;
