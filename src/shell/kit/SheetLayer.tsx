import type { ReactNode } from 'react';
import { Layer } from './Layer';
import './SheetLayer.css';

interface SheetLayerProps {
  label: string;
  onClose: () => void;
  children: ReactNode;
  className?: string;
  testId?: string;
  /** Stays in view below the scrolling content. */
  footer?: ReactNode;
  /** It has just opened by itself, see `useFirstMoment()`. */
  isNew?: boolean;
}

/** What gets the focus when a sheet opens. */
export const findFirst = (sheet: HTMLElement) =>
  sheet.querySelector<HTMLElement>('[data-r18-autofocus]') ?? sheet.querySelector('button');

/** A sheet that fills a phone and is a centred panel on wide screens. */
export function SheetLayer({
  label,
  onClose,
  children,
  className = '',
  testId,
  footer,
  isNew = false,
}: SheetLayerProps) {
  return (
    <Layer
      label={label}
      onClose={onClose}
      className={`r18-layer ${className}`.trim()}
      marks={{ 'data-r18-layer': testId, 'data-new': `${isNew}` }}
      scrimClass="r18-layer__scrim"
      windowClass="r18-sheet"
      windowMarks={{ 'data-testid': testId }}
      findFirst={findFirst}
    >
      <div className="r18-sheet__scroll">{children}</div>
      {footer}
    </Layer>
  );
}
