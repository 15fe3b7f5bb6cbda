import { X } from 'lucide-react';
import type { ReactNode } from 'react';
import { IconButton } from './IconButton';
import './AppModal.css';

interface ModalFrameProps {
  titleId: string;
  title: ReactNode;
  eyebrow?: string;
  headerAction?: ReactNode;
  closeLabel: string;
  /** Disables the close button while an action is running. */
  isBusy?: boolean;
  onClose: () => void;
  children: ReactNode;
}

/**
 * The parts that all modal dialogs share: a header with the title and a close button, and the
 * scrolling content.
 */
export function ModalFrame({
  titleId,
  title,
  eyebrow,
  headerAction,
  closeLabel,
  isBusy = false,
  onClose,
  children,
}: ModalFrameProps) {
  return (
    <div className="app-modal__frame">
      <header className="app-modal__head">
        <div className="app-modal__title">
          {eyebrow && <span className="eyebrow">{eyebrow}</span>}
          <h2 id={titleId} tabIndex={-1}>
            {title}
          </h2>
        </div>
        <div className="app-modal__head-actions">
          {headerAction}
          <IconButton
            className="modal-close"
            label={closeLabel}
            disabled={isBusy}
            onClick={() => onClose()}
          >
            <X aria-hidden="true" />
          </IconButton>
        </div>
      </header>
      <div className="app-modal__body">{children}</div>
    </div>
  );
}
