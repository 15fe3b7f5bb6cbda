import { type RefObject, useLayoutEffect, useState } from 'react';
import { currentDeviceProfile } from './currentDevice';
import { type PopoverPlacement, placePopover, viewportWidth } from './placePopover';

const popoverOrSheetBreakpoint = 960;

interface Place {
  /** The picker opens as a sheet from below. */
  sheet: boolean;
  placement: PopoverPlacement | null;
}

/** Where an open picker stands; it follows its anchor while the page scrolls or changes its size. */
export function usePopoverPlacement(
  isOpen: boolean,
  anchor: RefObject<Element | null>,
  desiredWidth: number,
): Place {
  const [, follow] = useState(0);

  useLayoutEffect(() => {
    if (!isOpen) return;
    const redraw = () => follow((count) => count + 1);
    // The anchor is in the page only now.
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
