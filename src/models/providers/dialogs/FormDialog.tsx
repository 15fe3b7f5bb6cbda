/*
 * Wraps the caller's fields in a modal form with an error line and two buttons. The caller owns
 * the action and starts it in onSubmit; this component only reads whether it is running and what
 * went wrong. While it runs, both buttons are disabled and the modal is told that it is busy.
 */
import type { FormEvent, ReactNode } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { FormError } from '../../../shell/kit/FormError';
import { Spinner } from '../../../shell/kit/Spinner';
import type { Action } from './connectionMethod';
import { ProviderModal } from './ProviderModal';

interface FormDialogProps {
  eyebrow: string;
  title: string;
  action: Pick<Action, 'running' | 'error'>;
  submitText: string;
  /**
   * Decided by the caller, which knows its own fields. False disables the submit button.
   */
  isComplete: boolean;
  onSubmit: () => Promise<unknown>;
  onClose: () => void;
  children: ReactNode;
}

/** A dialog with a form, a submit button and a cancel button. */
export function FormDialog({
  eyebrow,
  title,
  action,
  submitText,
  isComplete,
  onSubmit,
  onClose,
  children,
}: FormDialogProps) {
  const { t } = useI18n();
  const isBusy = action.running !== null;
  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and reload the page, losing the typed
    // values.
    event.preventDefault();
    return onSubmit();
  };
  return (
    <ProviderModal eyebrow={eyebrow} title={title} isBusy={isBusy} onClose={onClose}>
      <form className="provider-form" onSubmit={submit}>
        {children}
        {action.error && <FormError>{action.error}</FormError>}
        <footer className="dialog-actions">
          <Button disabled={isBusy} onClick={onClose}>
            {t('Отмена')}
          </Button>
          <Button variant="primary" type="submit" disabled={isBusy || !isComplete}>
            {isBusy && <Spinner />}
            {submitText}
          </Button>
        </footer>
      </form>
    </ProviderModal>
  );
}
