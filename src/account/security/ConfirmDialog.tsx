import { type FormEvent, type ReactNode, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { AppModal } from '../../shell/kit/AppModal';
import { Button } from '../../shell/kit/Button';
import { FormError } from '../../shell/kit/FormError';
import { Spinner } from '../../shell/kit/Spinner';
import type { Action } from '../../shell/kit/useAction';
import type { PasskeyStatus } from '../passkeys/listPasskeys';
import { AppCodeField } from './AppCodeField';
import { lacksAppCode } from './appCode';
import './ConfirmDialog.css';

interface ConfirmDialogProps {
  title: string;
  /** What will change. */
  children: ReactNode;
  /** The word on the button that does it. */
  confirm: string;
  variant?: 'danger' | 'primary';
  className?: string;
  marks?: Record<`data-${string}`, string>;
  recovery: PasskeyStatus['recovery2fa'];
  action: Action;
  /** Gets the code of the authenticator app, if one was typed, and resolves to whether it was done; only
   * then the window closes. */
  onConfirm: (code: string) => Promise<boolean>;
  onClose: () => void;
}

/** Asks before a way to sign in is changed. */
export function ConfirmDialog(props: ConfirmDialogProps) {
  const { title, children, confirm, variant = 'danger', className, marks } = props;
  const { recovery, action, onConfirm, onClose } = props;
  const { t } = useI18n();
  const [code, setCode] = useState('');
  const isBusy = action.running !== null;
  const isReady = !isBusy && !lacksAppCode(recovery, code);
  const submit = async (event: FormEvent) => {
    event.preventDefault();
    if (isReady && (await onConfirm(code.trim()))) onClose();
  };
  return (
    <AppModal title={title} className={className} onClose={() => !isBusy && onClose()}>
      <form className="confirm-change" onSubmit={submit}>
        <p>{children}</p>
        <AppCodeField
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
