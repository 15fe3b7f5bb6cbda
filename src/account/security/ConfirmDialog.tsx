import type { ReactNode } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { AppModal } from '../../shell/kit/AppModal';
import { Button } from '../../shell/kit/Button';
import { FormError } from '../../shell/kit/FormError';
import { Spinner } from '../../shell/kit/Spinner';
import type { Action } from '../../shell/kit/useAction';

interface ConfirmDialogProps {
  title: string;
  /** What will change. */
  children: ReactNode;
  /** What may have to be typed for it. */
  field?: ReactNode;
  /** The word on the button that does it. */
  confirm: string;
  className?: string;
  marks?: Record<`data-${string}`, string>;
  action: Action;
  /** Resolves to whether it was done; only then the window closes. */
  onConfirm: () => Promise<boolean>;
  onClose: () => void;
}

/** Asks before a way to sign in is taken away. */
export function ConfirmDialog(props: ConfirmDialogProps) {
  const { title, children, field, confirm, className, marks, action, onConfirm, onClose } = props;
  const { t } = useI18n();
  const isBusy = action.running !== null;
  const run = async () => {
    if (await onConfirm()) onClose();
  };
  return (
    <AppModal title={title} className={className} onClose={() => !isBusy && onClose()}>
      <p>{children}</p>
      {field}
      {action.error && <FormError>{action.error}</FormError>}
      <footer className="dialog-actions">
        <Button variant="ghost" disabled={isBusy} onClick={onClose}>
          {t('Отмена')}
        </Button>
        <Button variant="danger" disabled={isBusy} {...marks} onClick={run}>
          {isBusy && <Spinner />}
          {confirm}
        </Button>
      </footer>
    </AppModal>
  );
}
