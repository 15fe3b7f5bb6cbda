import { type KeyboardEventHandler, type ReactNode, type SyntheticEvent, useId } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { closeByPress } from './closeByPress';
import { ModalFrame } from './ModalFrame';
import { useModalDialog } from './useModalDialog';
import './AppModal.css';

interface AppModalProps {
  title: ReactNode;
  eyebrow?: string;
  children: ReactNode;
  onClose: () => void;
  className?: string;
  onKeyDown?: KeyboardEventHandler<HTMLDialogElement>;
  headerAction?: ReactNode;
  /** A click beside the dialog closes it. Only for dialogs without input that could be lost. */
  closesOnOutsideClick?: boolean;
}

/**
 * A modal dialog, which is open while it is mounted. Put its last buttons into a `<footer
 * className="dialog-actions">` at the end.
 */
export function AppModal({
  title,
  eyebrow,
  children,
  onClose,
  className = '',
  onKeyDown,
  headerAction,
  closesOnOutsideClick = false,
}: AppModalProps) {
  const { t } = useI18n();
  const dialog = useModalDialog(onClose);
  const titleId = useId();

  const cancel = (event: SyntheticEvent<HTMLDialogElement>) => {
    if (event.target !== event.currentTarget) return;
    event.preventDefault();
    if (!event.currentTarget.querySelector('.provider-dialog')) onClose();
  };
  const close = (event: SyntheticEvent<HTMLDialogElement>) => {
    // If the dialog closes because it was removed from the page, its `close` event arrives late.
    // It must not close the dialog that opens next.
    if (event.target === event.currentTarget && event.currentTarget.isConnected) onClose();
  };

  return (
    <dialog
      ref={dialog}
      className={`app-modal ${className}`.trim()}
      aria-modal="true"
      aria-labelledby={titleId}
      onCancel={cancel}
      onClose={close}
      onKeyDown={onKeyDown}
      // The frame covers the whole dialog, so only a press on the backdrop has it as its target. A
      // click does not show where the press began: selecting text may end on the backdrop.
      onMouseDown={(event) => {
        if (closesOnOutsideClick && event.target === event.currentTarget)
          closeByPress(event, onClose);
      }}
    >
      <ModalFrame
        titleId={titleId}
        title={title}
        eyebrow={eyebrow}
        headerAction={headerAction}
        closeLabel={t('Закрыть окно')}
        onClose={onClose}
      >
        {children}
      </ModalFrame>
    </dialog>
  );
}
