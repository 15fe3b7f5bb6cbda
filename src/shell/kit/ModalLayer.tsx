import { X } from 'lucide-react';
import type { ReactNode } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Layer, type Marks } from './Layer';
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
  marks?: Marks;
  /** Something runs that must end first: nothing closes the window. */
  isBusy?: boolean;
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
  marks,
  isBusy = false,
}: ModalLayerProps) {
  const { t } = useI18n();
  return (
    <Layer
      label={title}
      onClose={() => isBusy || onClose()}
      className="r20a-layer"
      marks={{ 'data-r20a-layer': testId }}
      scrimClass="r20a-layer__scrim"
      windowClass={wide ? 'r20a-modal r20a-modal--wide' : 'r20a-modal'}
      windowMarks={{ 'data-testid': testId, ...marks }}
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
