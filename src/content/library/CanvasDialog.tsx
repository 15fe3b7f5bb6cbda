/*
 * Renders a modal dialog into document.body: a scrim, a header with the caller's heading and a
 * close button, and a scrolling area for the children. The component keeps no open state of its
 * own, so the parent closes it by no longer rendering it once onClose is called. The scrim, the
 * close button and useLayer all receive that same callback.
 */
import { X } from 'lucide-react';
import type { ReactNode } from 'react';
import { createPortal } from 'react-dom';
import { useI18n } from '../../i18n/I18nProvider';
import { preventFocusLoss } from '../../shell/kit/preventFocusLoss';
import { useLayer } from '../../shell/kit/useLayer';
import '../../shell/kit/ModalLayer.css';
import '../../shell/kit/MoreMenu.css';
import './CanvasDialog.css';

interface CanvasDialogProps {
  /** The name of the dialog for screen readers. */
  label: string;
  /** The prefix of the data attributes on the dialog and its close button. */
  attributePrefix: 'data-share' | 'data-library';
  heading: ReactNode;
  /** The CSS selector of the element that gets the initial focus. */
  initialFocus: string;
  isWide?: boolean;
  onClose: () => void;
  children: ReactNode;
}

/** A modal dialog of the canvas. */
export function CanvasDialog({
  label,
  attributePrefix,
  heading,
  initialFocus,
  isWide = false,
  onClose,
  children,
}: CanvasDialogProps) {
  const { t } = useI18n();
  // The selector is looked up inside the element that useLayer passes in, so it can't match
  // anything elsewhere on the page. Without a match the lookup yields null.
  const dialog = useLayer(onClose, (layer) => layer.querySelector<HTMLElement>(initialFocus));
  const close = t('Закрыть');
  // The scrim is a button outside the tab order, since keyboard users have the header button with
  // the same label. The prefix forms the attribute names: data-share gives data-share-seq78 here
  // and data-share-close-seq78 on the close button.
  return createPortal(
    <div className="r20a-layer canvas-seq78__layer" {...{ [`${attributePrefix}-seq78`]: '' }}>
      <button
        type="button"
        className="r20a-layer__scrim canvas-seq78__scrim"
        aria-label={close}
        tabIndex={-1}
        onMouseDown={preventFocusLoss}
        onClick={onClose}
      />
      <div
        ref={dialog}
        className={[
          'r20a-modal canvas-seq78__dialog',
          isWide ? 'r20a-modal--wide canvas-seq78__dialog--wide' : '',
        ].join(' ')}
        role="dialog"
        aria-modal="true"
        aria-label={label}
      >
        <header className="r20a-modal__top canvas-seq78__dhead">
          {heading}
          <button
            type="button"
            className="r20a-iconbtn canvas-seq70__icon"
            aria-label={close}
            title={close}
            onClick={onClose}
            {...{ [`${attributePrefix}-close-seq78`]: '' }}
          >
            <X aria-hidden />
          </button>
        </header>
        <div className="r20a-modal__scroll">{children}</div>
      </div>
    </div>,
    document.body,
  );
}
