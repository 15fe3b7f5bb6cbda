import type { ReactNode } from 'react';
import { Layer } from './Layer';
import './SheetLayer.css';

interface SheetLayerProps {
  label: string;
  onClose: () => void;
  children: ReactNode;
  className?: string;
  testId?: string;
  /** Content that stays visible below the scrolling part. */
  footer?: ReactNode;
  /** Whether the sheet has just opened by itself, see `useJustChanged()`. */
  isNew?: boolean;
  keepsInput?: boolean;
}

/** Returns the element that gets the focus when a sheet opens. */
export const findInitialFocus = (sheet: HTMLElement) =>
  sheet.querySelector<HTMLElement>('[data-r18-autofocus]') ?? sheet.querySelector('button');

/** A sheet that fills the screen of a phone, and a centred dialog on wide screens. */
export function SheetLayer({
  label,
  onClose,
  children,
  className = '',
  testId,
  footer,
  isNew = false,
  keepsInput = false,
}: SheetLayerProps) {
  return (
    <Layer
      label={label}
      onClose={onClose}
      className={`r18-layer ${className}`.trim()}
      dataAttributes={{ 'data-r18-layer': testId, 'data-new': `${isNew}` }}
      scrimClass="r18-layer__scrim"
      windowClass="r18-sheet"
      windowDataAttributes={{ 'data-testid': testId }}
      findFirst={findInitialFocus}
      keepsInput={keepsInput}
    >
      <div className="r18-sheet__scroll">{children}</div>
      {footer}
    </Layer>
  );
}
