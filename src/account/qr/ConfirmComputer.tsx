/*
 * Shows the last question on the phone before the computer with the scanned token is signed in.
 * Nothing is approved until the primary button calls approve from useQrApproval; only after its
 * success do the notice, the refresh of the device list and onPaired follow.
 */
import { Monitor } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { AppModal } from '../../shell/kit/AppModal';
import { Button } from '../../shell/kit/Button';
import { FormError } from '../../shell/kit/FormError';
import { Spinner } from '../../shell/kit/Spinner';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { useQrApproval } from './useQrApproval';
import '../pairing/PairQuestion.css';

interface ConfirmComputerProps {
  token: string;
  /**
   * Unlike onClose, which ends the whole dialog, QrScanDialog uses this to drop the token and
   * return to the scanner.
   */
  onCancel: () => void;
  onClose: () => void;
  onPaired: () => void;
}

/** Asks for a final confirmation before a computer is signed in to the account. */
export function ConfirmComputer({ token, onCancel, onClose, onPaired }: ConfirmComputerProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { isBusy, error, approve } = useQrApproval(token);
  const confirm = async () => {
    // After a failure the dialog stays open, so that the user can read the error and try again.
    if (!(await approve())) return;
    engine.setNotice(t('Компьютер подключён!'));
    // Not awaited, so a slow device list does not delay closing the dialog.
    void engine.loadSection('devices');
    onPaired();
  };
  return (
    <AppModal title={t('Войти в Tolva на новом компьютере?')} onClose={onClose}>
      <div className="pair-question">
        <Monitor aria-hidden="true" />
        <p>
          {t(
            'Компьютер, который показывает этот QR-код, войдёт в ваш аккаунт Tolva. Подтверждайте, только если это ваш компьютер и вы видите его прямо сейчас.',
          )}
        </p>
        {error && <FormError>{t(error)}</FormError>}
      </div>
      <footer className="dialog-actions">
        <Button variant="ghost" disabled={isBusy} onClick={onCancel}>
          {t('Отменить')}
        </Button>
        <Button variant="primary" disabled={isBusy} onClick={confirm}>
          {isBusy && <Spinner />}
          {t('Войти на этом Mac')}
        </Button>
      </footer>
    </AppModal>
  );
}
