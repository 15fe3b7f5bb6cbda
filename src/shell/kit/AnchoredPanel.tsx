import { type ReactNode, type RefObject, useLayoutEffect, useRef } from 'react';
import { createPortal } from 'react-dom';
import type { PopoverPlacement } from '../device/placePopover';
import { useFocusDialogRetry } from '../device/useFocusDialogRetry';
import { usePopoverPlacement } from '../device/usePopoverPlacement';
import { findShown } from './findShown';
import { Layer, type Marks } from './Layer';
import { useOutsideClick } from './useOutsideClick';
import './MenuPanel.css';
import './SheetLayer.css';
import './AnchoredPanel.css';

interface AnchoredPanelProps {
  label: string;
  /** The button that opens it. */
  trigger: RefObject<HTMLElement | null>;
  width: number;
  className?: string;
  onClose: () => void;
  /** What gets the focus first. */
  findFirst: (panel: HTMLElement) => HTMLElement | null;
  marks?: (isSheet: boolean) => Marks;
  scrimMarks?: Marks;
  children: ReactNode;
}

/** A dialog under its button, or a sheet where there is no room for that. */
export function AnchoredPanel({
  label,
  trigger,
  width,
  className = '',
  onClose,
  findFirst,
  marks,
  scrimMarks,
  children,
}: AnchoredPanelProps) {
  const anchor = { current: findShown(trigger.current) };
  const { sheet, placement } = usePopoverPlacement(true, anchor, width);
  const place = { label, onClose, findFirst, children };
  return createPortal(
    sheet ? (
      <Layer
        {...place}
        className="r18-layer r18-layer--filled"
        scrimClass="r18-layer__scrim"
        scrimMarks={scrimMarks}
        windowClass={`r18-sheet ${className}`.trim()}
        windowMarks={marks?.(true)}
      />
    ) : (
      <Popover
        {...place}
        className={className}
        trigger={trigger}
        placement={placement}
        marks={marks?.(false)}
      />
    ),
    trigger.current?.closest('.app-shell') ?? document.body,
  );
}

interface PopoverProps extends Omit<AnchoredPanelProps, 'width' | 'marks' | 'scrimMarks'> {
  placement: PopoverPlacement | null;
  marks?: Marks;
}

/** The page around it stays in reach. */
function Popover({
  label,
  trigger,
  placement,
  className,
  onClose,
  findFirst,
  marks,
  children,
}: PopoverProps) {
  const panel = useRef<HTMLDivElement>(null);
  useOutsideClick(true, [panel, trigger], onClose);
  useFocusDialogRetry(true, () => panel.current && (findFirst(panel.current) ?? panel.current));
  useLayoutEffect(() => {
    const [element, opener] = [panel.current, trigger.current];
    return () => {
      if (element?.contains(document.activeElement)) opener?.focus({ preventScroll: true });
    };
  }, [trigger]);
  return (
    <div
      ref={panel}
      className={`menu anchored-panel ${className}`.trim()}
      role="dialog"
      aria-label={label}
      tabIndex={-1}
      style={placement ?? undefined}
      {...marks}
    >
      {children}
    </div>
  );
}
