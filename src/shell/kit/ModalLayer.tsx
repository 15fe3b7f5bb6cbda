import { X } from 'lucide-react';
import type { ReactNode } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { useLayer } from './useLayer';
import './ModalLayer.css';
import './MoreMenu.css';

interface ModalLayerProps {
  title: string;
  onClose: () => void;
  children: ReactNode;
  footer?: ReactNode;
  testId?: string;
  wide?: boolean;
}

const findFirst = (modal: HTMLElement) => modal.querySelector<HTMLElement>('[data-r20a-autofocus]');

/** A centred window with a footer, over the page and its sheets. */
export function ModalLayer({
  title,
  onClose,
  children,
  footer,
  testId,
  wide = false,
}: ModalLayerProps) {
  const { t } = useI18n();
  const modal = useLayer(onClose, findFirst);
  return (
    <div className="r20a-layer" data-r20a-layer={testId}>
      <button
        type="button"
        className="r20a-layer__scrim"
        aria-label={t('r20a.close')}
        tabIndex={-1}
        onClick={() => onClose()}
      />
      <div
        ref={modal}
        className={wide ? 'r20a-modal r20a-modal--wide' : 'r20a-modal'}
        role="dialog"
        aria-modal="true"
        aria-label={title}
        data-testid={testId}
      >
        <header className="r20a-modal__top">
          <strong>{title}</strong>
          <button
            type="button"
            className="r20a-iconbtn"
            aria-label={t('r20a.close')}
            title={t('r20a.close')}
            data-r20a-close=""
            onClick={() => onClose()}
          >
            <X />
          </button>
        </header>
        <div className="r20a-modal__scroll">{children}</div>
        {footer && <footer className="r20a-modal__foot">{footer}</footer>}
      </div>
    </div>
  );
}
