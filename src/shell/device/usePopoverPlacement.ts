import { type RefObject, useLayoutEffect, useState } from 'react';
import { currentDeviceProfile } from './currentDevice';
import { type PopoverPlacement, placePopover, viewportWidth } from './placePopover';

const popoverOrSheetBreakpoint = 960;

interface PickerPlacement {
  /** Whether the picker opens as a bottom sheet instead of a popover. */
  sheet: boolean;
  placement: PopoverPlacement | null;
}

/** Places an open picker and keeps it at its anchor while the page scrolls or resizes. */
export function usePopoverPlacement(
  isOpen: boolean,
  anchor: RefObject<Element | null>,
  desiredWidth: number,
): PickerPlacement {
  const [, setRenderCount] = useState(0);

  useLayoutEffect(() => {
    if (!isOpen) return;
    const redraw = () => setRenderCount((count) => count + 1);
    // Renders again, because the anchor was not in the page yet during the first render.
    redraw();
    window.addEventListener('resize', redraw);
    window.addEventListener('scroll', redraw, true);
    return () => {
      window.removeEventListener('resize', redraw);
      window.removeEventListener('scroll', redraw, true);
    };
  }, [isOpen]);

  const sheet =
    viewportWidth() < popoverOrSheetBreakpoint ||
    currentDeviceProfile().capabilities.useBottomSheets;
  return {
    sheet,
    placement: isOpen && !sheet ? placePopover(anchor.current, desiredWidth) : null,
  };
}
