/*
 * Puts a header, a body and an optional footer into `Layer`, which supplies the dialog role, the
 * scrim and the hook that receives the close callback. While busy, the close button is disabled
 * and the callback given to `Layer` does nothing, so both routes are blocked together. The title
 * is both the visible heading and the accessible name.
 */
import { X } from 'lucide-react';
import type { ReactNode } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { type DataAttributes, Layer } from './Layer';
import { ToolButton } from './ToolButton';
import './ModalLayer.css';
import './MoreMenu.css';

interface ModalLayerProps {
  title: string;
  onClose: () => void;
  children: ReactNode;
  footer?: ReactNode;
  testId?: string;
  wide?: boolean;
  /**
   * Spread after the test id on the dialog window, so a `data-testid` in here replaces `testId`
   * there but not on the outer layer.
   */
  dataAttributes?: DataAttributes;
  /** Keeps the dialog open while an action is running. */
  isBusy?: boolean;
}

/**
 * Content marks the element to focus first with this attribute. This replaces the default of
 * `Layer`, the first button, and gives null if nothing is marked.
 */
const findFirst = (modal: HTMLElement) => modal.querySelector<HTMLElement>('[data-r20a-autofocus]');

/** A centred dialog with a footer, in front of the page and its sheets. */
export function ModalLayer({
  title,
  onClose,
  children,
  footer,
  testId,
  wide = false,
  dataAttributes,
  isBusy = false,
}: ModalLayerProps) {
  const { t } = useI18n();
  return (
    <Layer
      label={title}
      onClose={() => isBusy || onClose()}
      className="r20a-layer"
      dataAttributes={{ 'data-r20a-layer': testId }}
      scrimClass="r20a-layer__scrim"
      windowClass={wide ? 'r20a-modal r20a-modal--wide' : 'r20a-modal'}
      windowDataAttributes={{ 'data-testid': testId, ...dataAttributes }}
      closeLabel={t('r20a.close')}
      findFirst={findFirst}
    >
      <header className="r20a-modal__top">
        <strong>{title}</strong>
        <ToolButton
          className="r20a-iconbtn"
          data-r20a-close=""
          icon={X}
          label={t('r20a.close')}
          disabled={isBusy}
          onClick={onClose}
        />
      </header>
      <div className="r20a-modal__scroll">{children}</div>
      {footer && <footer className="r20a-modal__foot">{footer}</footer>}
    </Layer>
  );
}
