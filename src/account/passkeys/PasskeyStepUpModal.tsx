import { Fingerprint } from 'lucide-react';
import { isLoopbackHost } from '../../engine/client/loopback';
import { useI18n } from '../../i18n/I18nProvider';
import { AppModal } from '../../shell/kit/AppModal';
import { Button } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';
import { useAction } from '../../shell/kit/useAction';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { PasskeyError496, passkeyFailureCode } from './askPasskeys';
import { confirmWithPasskey } from './confirmWithPasskey';
import './PasskeyStepUpModal.css';

interface PasskeyStepUpModalProps {
  /** What is confirmed, and the digest that ties the yes to exactly this. */
  action: 'access_all' | 'revoke_all_devices' | 'purge_storage';
  actionDigest: string;
  /** Sends the guarded request with the token, which opens it once. */
  onVerified: (token: string) => unknown;
  onClose: () => void;
}

const headings = {
  access_all: 'Подтверждение полного доступа',
  revoke_all_devices: 'Подтверждение выхода на всех устройствах',
  purge_storage: 'Подтверждение удаления навсегда',
};

const cancelled = 'Подтверждение отменено. Действие не выполнено.';
const elsewhere = 'По этому адресу ваш Passkey не действует. Откройте Tolva там, где добавили его.';
const otherwise = 'Passkey не подтверждён. Действие не выполнено; попробуйте ещё раз.';
const textsByCode: Record<string, string> = {
  passkey_cancelled: cancelled,
  passkey_origin_unsupported: elsewhere,
  no_passkeys: elsewhere,
};

/** The same page under a name: no browser has passkeys for a bare IP address. */
function findNamedAddress({ protocol, hostname, port }: Location): string | null {
  if (!isLoopbackHost(hostname) || hostname === 'localhost') return null;
  return `${protocol}//localhost${port && `:${port}`}`;
}

/** Has the user confirm a grave action with a passkey before it is sent. */
export function PasskeyStepUpModal({
  action,
  actionDigest,
  onVerified,
  onClose,
}: PasskeyStepUpModalProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { running, run, error: code } = useAction(passkeyFailureCode);
  const isBusy = running !== null;
  const namedAddress = findNamedAddress(window.location);

  const askForToken = async (): Promise<string> => {
    try {
      const { stepUpToken } = await confirmWithPasskey(engine.api, action, actionDigest);
      if (stepUpToken) return stepUpToken;
    } catch (failure) {
      // The engine lets its computer's owner go on whose passkeys all belong to other addresses.
      const isOwner = engine.get().session?.kind === 'loopback';
      if (isOwner && passkeyFailureCode(failure) === 'no_passkeys') return '';
      throw failure;
    }
    throw new PasskeyError496('Step-up token missing', 'stepup_token_missing');
  };
  const confirm = async () => {
    const isDone = await run('confirm', async () => {
      await onVerified(await askForToken());
    });
    if (isDone) onClose();
  };

  return (
    <AppModal
      title={t('Подтвердить с Passkey')}
      eyebrow={t('Дополнительная защита')}
      className="passkey-stepup496-modal"
      onClose={() => !isBusy && onClose()}
    >
      <div className="passkey-stepup496">
        <Fingerprint aria-hidden="true" />
        <h3>{t(headings[action])}</h3>
        <p>
          {t(
            'Используйте Face ID, Touch ID или Windows Hello. Подтверждение связано с этим запросом, и действие выполнится только после него.',
          )}
        </p>
        {code && (
          <p role="alert">
            {t(textsByCode[code] ?? otherwise)}{' '}
            {code === 'passkey_origin_unsupported' && namedAddress && (
              <a href={namedAddress}>{namedAddress}</a>
            )}
          </p>
        )}
      </div>
      <footer className="dialog-actions">
        <Button variant="primary" disabled={isBusy} data-stepup-confirm="" onClick={confirm}>
          {isBusy && <Spinner />}
          {isBusy ? t('Ждём подтверждения…') : t('Подтвердить с Passkey')}
        </Button>
        <Button variant="ghost" disabled={isBusy} onClick={onClose}>
          {t('Отмена')}
        </Button>
      </footer>
    </AppModal>
  );
}
