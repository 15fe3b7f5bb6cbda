/*
 * Shows a dialog next to the button that opens it, or a sheet, as `usePopoverPlacement` decides.
 * `AnchoredPanel` picks the form and renders it through a portal, with the same label, content and
 * callbacks for both. The popover form handles its own focus: it moves the focus inside after
 * mounting, retrying for a short while, and gives it back to the button when it is removed.
 */
import { type ReactNode, type RefObject, useEffect, useLayoutEffect, useRef } from 'react';
import { createPortal } from 'react-dom';
import type { PopoverPlacement } from '../device/placePopover';
import { usePopoverPlacement } from '../device/usePopoverPlacement';
import { findVisibleAncestor } from './findVisibleAncestor';
import { type DataAttributes, Layer } from './Layer';
import { useOutsideClick } from './useOutsideClick';
import './MenuPanel.css';
import './SheetLayer.css';
import './AnchoredPanel.css';

/**
 * In milliseconds. With 10 retries after the first attempt, the focus is tried for about 300 ms.
 */
const pause = 30;
const retries = 10;

/**
 * Focuses a dialog after it was opened. Tries several times, because the dialog may render a
 * moment later.
 */
function useFocusDialogRetry(isOpen: boolean, findTarget: () => HTMLElement | null): void {
  // Callers pass a new function on each render. The ref keeps it current without making it a
  // dependency, which would restart the retries on every render.
  const latest = useRef(findTarget);
  useEffect(() => {
    latest.current = findTarget;
  });

  useEffect(() => {
    if (!isOpen) return;
    let timer = 0;
    const tryFocus = (left: number) => {
      const target = latest.current();
      const dialog = target?.closest('[role="dialog"]') ?? target;
      // Focus that is already somewhere in the dialog is left alone, so a retry does not pull the
      // user out of another field.
      if (target && !dialog?.contains(document.activeElement))
        target.focus({ preventScroll: true });
      if (dialog?.contains(document.activeElement) || left === 0) return;
      timer = window.setTimeout(() => tryFocus(left - 1), pause);
    };
    tryFocus(retries);
    return () => window.clearTimeout(timer);
  }, [isOpen]);
}

interface AnchoredPanelProps {
  label: string;
  /** The button that opens the panel. */
  trigger: RefObject<HTMLElement | null>;
  /**
   * Used to work out the placement; the popover itself does not receive it.
   */
  width: number;
  className?: string;
  onClose: () => void;
  /** Returns the element that gets the focus first. */
  findFirst: (panel: HTMLElement) => HTMLElement | null;
  /**
   * Called with true for the sheet and false for the popover.
   */
  dataAttributes?: (isSheet: boolean) => DataAttributes;
  scrimDataAttributes?: DataAttributes;
  children: ReactNode;
}

/** A dialog below its button, or a sheet if there is no room for a dialog. */
export function AnchoredPanel({
  label,
  trigger,
  width,
  className = '',
  onClose,
  findFirst,
  dataAttributes,
  scrimDataAttributes,
  children,
}: AnchoredPanelProps) {
  // Looked up on every render, so the anchor follows a trigger whose surroundings have changed.
  const anchor = { current: findVisibleAncestor(trigger.current) };
  const { sheet, placement } = usePopoverPlacement(true, anchor, width);
  const place = { label, onClose, findFirst, children };
  return createPortal(
    sheet ? (
      <Layer
        {...place}
        className="r18-layer r18-layer--filled"
        scrimClass="r18-layer__scrim"
        scrimDataAttributes={scrimDataAttributes}
        windowClass={`r18-sheet ${className}`.trim()}
        windowDataAttributes={dataAttributes?.(true)}
      />
    ) : (
      <Popover
        {...place}
        className={className}
        trigger={trigger}
        placement={placement}
        dataAttributes={dataAttributes?.(false)}
      />
    ),
    trigger.current?.closest('.app-shell') ?? document.body,
  );
}

interface PopoverProps
  extends Omit<AnchoredPanelProps, 'width' | 'dataAttributes' | 'scrimDataAttributes'> {
  /**
   * With null, the panel is rendered without an inline position.
   */
  placement: PopoverPlacement | null;
  dataAttributes?: DataAttributes;
}

/** A dialog that leaves the rest of the page usable. */
function Popover({
  label,
  trigger,
  placement,
  className,
  onClose,
  findFirst,
  dataAttributes,
  children,
}: PopoverProps) {
  const panel = useRef<HTMLDivElement>(null);
  useOutsideClick(true, [panel, trigger], onClose);
  // Without a first element the panel itself takes the focus, which its `tabIndex` of -1 allows.
  useFocusDialogRetry(true, () => panel.current && (findFirst(panel.current) ?? panel.current));
  useLayoutEffect(() => {
    // Both elements are captured at mount, because the panel's ref may already be empty during
    // cleanup.
    const [element, opener] = [panel.current, trigger.current];
    return () => {
      // A layout cleanup runs before the panel leaves the page, so the focus can still be found
      // inside it. If the user has moved on to another element, the focus stays there.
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
      {...dataAttributes}
    >
      {children}
    </div>
  );
}
