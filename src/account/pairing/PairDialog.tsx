/*
 * Draws the confirmation dialog shared by both kinds of pairing and holds no state of its own. The
 * caller passes the progress in as done, isBusy and error, and the dialog derives its icon, phase
 * and buttons from them. Confirming goes back through onConfirm, and the dialog stays open until
 * the caller reacts to onClose.
 */
import { CircleCheck, Monitor, Smartphone } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { AppModal } from '../../shell/kit/AppModal';
import { Button } from '../../shell/kit/Button';
import { FormError } from '../../shell/kit/FormError';
import { Spinner } from '../../shell/kit/Spinner';
import './PairQuestion.css';

interface PairDialogProps {
  /** "qr" connects a computer that shows a QR code, "code" connects this device. */
  kind: 'qr' | 'code';
  title: string;
  /**
   * The question shown before success; the done message takes its place.
   */
  lead: string;
  /** The success message, or null. */
  done: string | null;
  /**
   * Gives way to a retry label as long as error is set.
   */
  confirmLabel: string;
  isBusy: boolean;
  error: string | null;
  /**
   * Runs for the first try and for each retry. The result is not awaited, so the caller must
   * report failures through error.
   */
  onConfirm: () => void;
  onClose: () => void;
}

export function PairDialog({
  kind,
  title,
  lead,
  done,
  confirmLabel,
  isBusy,
  error,
  onConfirm,
  onClose,
}: PairDialogProps) {
  const { t } = useI18n();
  const Device = kind === 'qr' ? Monitor : Smartphone;
  const Icon = done ? CircleCheck : Device;
  // The phases have a fixed precedence: done, then busy, then error, then ask. A retry that still
  // carries the old error therefore counts as "busy".
  const waiting = error ? 'error' : 'ask';
  const phase = isBusy ? 'busy' : waiting;
  return (
    <AppModal title={title} onClose={onClose}>
      <div
        className="pair-question"
        data-pair-intent-r15={kind}
        data-pair-intent-phase-r15={done ? 'done' : phase}
      >
        <Icon aria-hidden="true" />
        {done ? <p role="status">{done}</p> : <p>{lead}</p>}
        {error && <FormError>{error}</FormError>}
      </div>
      <footer className="dialog-actions">
        {done ? (
          <Button variant="primary" onClick={onClose}>
            {t('Настройка завершена')}
          </Button>
        ) : (
          <>
            <Button disabled={isBusy} onClick={onClose}>
              {t('Не сейчас')}
            </Button>
            <Button variant="primary" disabled={isBusy} onClick={onConfirm}>
              {isBusy && <Spinner />}
              {error ? t('Повторить') : confirmLabel}
            </Button>
          </>
        )}
      </footer>
    </AppModal>
  );
}
