/*
 * Shows a dialog that runs a passkey confirmation and hands the resulting token to the caller's
 * protected request. A click starts `confirm`, which gets the token from `requestToken`, awaits
 * `onVerified` and closes the dialog only if both succeed. `useAction` tracks the running state
 * and supplies the error code from which the alert text is chosen. The dialog does not send the
 * protected request itself.
 */
import { Fingerprint } from 'lucide-react';
import { isLoopbackHost } from '../../engine/hosts';
import { useI18n } from '../../i18n/I18nProvider';
import { AppModal } from '../../shell/kit/AppModal';
import { Button } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';
import { useAction } from '../../shell/kit/useAction';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { getPasskeyErrorCode, PasskeyError496 } from './callPasskeyApi';
import { confirmWithPasskey } from './confirmWithPasskey';
import './PasskeyStepUpModal.css';

interface PasskeyStepUpModalProps {
  /** The action to confirm, and the digest that limits the confirmation to this exact action. */
  action: 'access_all' | 'revoke_all_devices' | 'purge_storage';
  actionDigest: string;
  /** Sends the protected request with the token, which works only once. */
  onVerified: (token: string) => unknown;
  onClose: () => void;
}

const headings = {
  access_all: 'Подтверждение полного доступа',
  revoke_all_devices: 'Подтверждение выхода на всех устройствах',
  purge_storage: 'Подтверждение удаления навсегда',
};

const cancelledText = 'Подтверждение отменено. Действие не выполнено.';
const wrongAddressText =
  'По этому адресу ваш Passkey не действует. Откройте Tolva там, где добавили его.';
const defaultText = 'Passkey не подтверждён. Действие не выполнено; попробуйте ещё раз.';
/**
 * Codes that are not listed, such as `passkey_timeout`, fall back to `defaultText`. So do errors
 * that are not a `PasskeyError496`, because `getPasskeyErrorCode` gives them `passkey_failed`.
 */
const textsByCode: Record<string, string> = {
  passkey_cancelled: cancelledText,
  passkey_origin_unsupported: wrongAddressText,
  no_passkeys: wrongAddressText,
};

/** Returns the same page at `localhost`. Browsers do not support passkeys for IP addresses. */
function getLocalhostAddress({ protocol, hostname, port }: Location): string | null {
  if (!isLoopbackHost(hostname) || hostname === 'localhost') return null;
  return `${protocol}//localhost${port && `:${port}`}`;
}

/** Requires a passkey confirmation before a sensitive action. */
export function PasskeyStepUpModal({
  action,
  actionDigest,
  onVerified,
  onClose,
}: PasskeyStepUpModalProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { running, run, error: code } = useAction(getPasskeyErrorCode);
  // While this is true, both buttons are disabled and the modal ignores its own close request, so
  // the user cannot leave halfway through the prompt or the protected request.
  const isBusy = running !== null;
  const localhostAddress = getLocalhostAddress(window.location);

  const requestToken = async (): Promise<string> => {
    try {
      const { stepUpToken } = await confirmWithPasskey(engine.api, action, actionDigest);
      if (stepUpToken) return stepUpToken;
    } catch (failure) {
      // If all passkeys belong to other addresses, the engine lets its owner continue without
      // one.
      const isOwner = engine.get().session?.kind === 'loopback';
      if (isOwner && getPasskeyErrorCode(failure) === 'no_passkeys') return '';
      // A cancelled prompt ends here for the owner too, since its code is not `no_passkeys`.
      throw failure;
    }
    // Reached when the engine accepted the passkey but sent no token. Throwing keeps `onVerified`
    // from being called.
    throw new PasskeyError496('Step-up token missing', 'stepup_token_missing');
  };
  const confirm = async () => {
    const isDone = await run('confirm', async () => {
      // The result of `onVerified` is awaited so that a rejected protected request also counts as
      // a failure and leaves the dialog open with its alert.
      await onVerified(await requestToken());
    });
    if (isDone) onClose();
  };

  // The `localhost` link is added only for `passkey_origin_unsupported`; `no_passkeys` shows the
  // same text without it.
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
            {t(textsByCode[code] ?? defaultText)}{' '}
            {code === 'passkey_origin_unsupported' && localhostAddress && (
              <a href={localhostAddress}>{localhostAddress}</a>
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
