import type { ReactNode } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { useLayer } from './useLayer';
import './SheetLayer.css';

interface SheetLayerProps {
  label: string;
  onClose: () => void;
  children: ReactNode;
  className?: string;
  testId?: string;
  /** Stays in view below the scrolling content. */
  footer?: ReactNode;
}

const findFirst = (sheet: HTMLElement) =>
  sheet.querySelector<HTMLElement>('[data-r18-autofocus]') ?? sheet.querySelector('button');

/** A sheet that fills a phone and is a centred panel on wide screens. */
export function SheetLayer({
  label,
  onClose,
  children,
  className = '',
  testId,
  footer,
}: SheetLayerProps) {
  const { t } = useI18n();
  const sheet = useLayer(onClose, findFirst);
  return (
    <div className={`r18-layer ${className}`.trim()} data-r18-layer={testId}>
      <button
        type="button"
        className="r18-layer__scrim"
        aria-label={t('Закрыть')}
        tabIndex={-1}
        onClick={() => onClose()}
      />
      <div
        ref={sheet}
        className="r18-sheet"
        role="dialog"
        aria-modal="true"
        aria-label={label}
        data-testid={testId}
      >
        <div className="r18-sheet__scroll">{children}</div>
        {footer}
      </div>
    </div>
  );
}
