import {
  type KeyboardEventHandler,
  type ReactNode,
  type SyntheticEvent,
  useId,
  useLayoutEffect,
  useRef,
} from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { ModalFrame } from './ModalFrame';
import { restoreFocus } from './restoreFocus';
import { useBack } from './useBack';
import './AppModal.css';

interface AppModalProps {
  title: ReactNode;
  eyebrow?: string;
  children: ReactNode;
  onClose: () => void;
  className?: string;
  onKeyDown?: KeyboardEventHandler<HTMLDialogElement>;
  headerAction?: ReactNode;
}

/**
 * A window over the page. It is open as long as it is mounted. Buttons that end it stand in a
 * `<footer className="dialog-actions">` as the last child.
 */
export function AppModal({
  title,
  eyebrow,
  children,
  onClose,
  className = '',
  onKeyDown,
  headerAction,
}: AppModalProps) {
  const { t } = useI18n();
  const dialog = useRef<HTMLDialogElement>(null);
  const titleId = useId();
  useBack(onClose);

  // Before the next window mounts: it must find the focus on the opener, not on this one.
  useLayoutEffect(() => {
    const element = dialog.current;
    if (!element) return;
    const opener = document.activeElement;
    if (!element.open) {
      // Old web views know the element, but not its modal mode.
      if (element.showModal) element.showModal();
      else element.setAttribute('open', '');
    }
    return () => {
      if (element.open) element.close?.();
      restoreFocus(opener);
    };
  }, []);

  const cancel = (event: SyntheticEvent<HTMLDialogElement>) => {
    if (event.target !== event.currentTarget) return;
    event.preventDefault();
    if (!event.currentTarget.querySelector('.provider-dialog')) onClose();
  };
  const close = (event: SyntheticEvent<HTMLDialogElement>) => {
    // The event of a closing that an unmount caused arrives late, and must not close what follows.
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
