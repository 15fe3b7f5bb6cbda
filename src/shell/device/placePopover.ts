/**
 * Computes a popover's position from the measured anchor, window and stage, first the width, then
 * the left edge that depends on it, then the top and the remaining height.
 */
const POPOVER_MARGIN = 12;
const minWidth = 260;

export interface PopoverPlacement {
  top: number;
  left: number;
  width: number;
  maxHeight: number;
}

export const viewportWidth = () => document.documentElement.clientWidth || window.innerWidth;

/**
 * Places a popover below its anchor and aligned to the anchor's right edge, inside the window and
 * beside the sidebar.
 */
export function placePopover(
  anchor: Element | null,
  desiredWidth: number,
): PopoverPlacement | null {
  if (!anchor) return null;
  const total = viewportWidth();
  const rect = anchor.getBoundingClientRect();
  const stageLeft = anchor.closest('.main-stage')?.getBoundingClientRect().left ?? 0;
  // A stage that starts in the right half of the window is not treated as lying beside a sidebar.
  const hasSidebar = stageLeft > 0 && stageLeft < total / 2;
  const leftBound = hasSidebar ? stageLeft + POPOVER_MARGIN : POPOVER_MARGIN;
  const width = Math.max(minWidth, Math.min(desiredWidth, total - leftBound - POPOVER_MARGIN));
  // The left bound is applied last, so it wins over the right margin if the window is too narrow
  // for both.
  const left = Math.max(leftBound, Math.min(rect.right - width, total - POPOVER_MARGIN - width));
  const top = Math.max(
    POPOVER_MARGIN,
    Math.min(rect.bottom + 10, window.innerHeight - POPOVER_MARGIN - 240),
  );
  return {
    top,
    left,
    width,
    maxHeight: Math.max(160, window.innerHeight - top - POPOVER_MARGIN),
  };
}
