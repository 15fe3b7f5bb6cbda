/*
 * Shows a modal form that explains a change, asks for an authenticator code where one is needed
 * and then calls `onConfirm`. The parent performs the change and passes its `action`, from which
 * the dialog takes the busy state and the error text. Success closes the dialog; a failure leaves
 * it open with the error and the typed code, so the user can try again.
 */
import { type FormEvent, type ReactNode, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { AppModal } from '../../shell/kit/AppModal';
import { Button } from '../../shell/kit/Button';
import { FormError } from '../../shell/kit/FormError';
import { Spinner } from '../../shell/kit/Spinner';
import type { Action } from '../../shell/kit/useAction';
import type { PasskeyStatus } from '../passkeys/listPasskeys';
import { AuthenticatorCodeField } from './AuthenticatorCodeField';
import { needsAuthenticatorCode } from './authenticatorCode';
import './ConfirmDialog.css';

interface ConfirmDialogProps {
  title: string;
  children: ReactNode;
  /** The label of the confirm button. */
  confirm: string;
  variant?: 'danger' | 'primary';
  className?: string;
  /**
   * Extra `data-` attributes for the confirm button. The key type admits no other props, so the
   * spread cannot replace its `type` or `disabled`.
   */
  marks?: Record<`data-${string}`, string>;
  recovery: PasskeyStatus['recovery2fa'];
  action: Action;
  /** Gets the authenticator code, or an empty text. The dialog closes if this resolves to true. */
  onConfirm: (code: string) => Promise<boolean>;
  /**
   * Called after success and on cancelling. While the action runs, requests to close are ignored,
   * so its result is not lost from view.
   */
  onClose: () => void;
}

/** Asks for confirmation before a sign-in method changes. */
export function ConfirmDialog(props: ConfirmDialogProps) {
  const { title, children, confirm, variant = 'danger', className, marks } = props;
  const { recovery, action, onConfirm, onClose } = props;
  const { t } = useI18n();
  const [code, setCode] = useState('');
  const isBusy = action.running !== null;
  // `needsAuthenticatorCode` decides from the account's recovery methods and the typed text
  // whether a code is still missing.
  const isReady = !isBusy && !needsAuthenticatorCode(recovery, code);
  const submit = async (event: FormEvent) => {
    event.preventDefault();
    // The code is trimmed because pasted codes often carry spaces. A result of false skips
    // `onClose`.
    if (isReady && (await onConfirm(code.trim()))) onClose();
  };
  return (
    <AppModal title={title} className={className} onClose={() => !isBusy && onClose()}>
      <form className="confirm-change" onSubmit={submit}>
        <p>{children}</p>
        <AuthenticatorCodeField
          recovery={recovery}
          value={code}
          autoFocus={!recovery.passkeyEnabled}
          disabled={isBusy}
          onChange={setCode}
        />
        {action.error && <FormError>{action.error}</FormError>}
        <footer className="dialog-actions">
          <Button variant="ghost" disabled={isBusy} onClick={onClose}>
            {t('Отмена')}
          </Button>
          <Button variant={variant} type="submit" disabled={!isReady} {...marks}>
            {isBusy && <Spinner />}
            {confirm}
          </Button>
        </footer>
      </form>
    </AppModal>
  );
}
