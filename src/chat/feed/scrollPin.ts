/** Within this distance in pixels, the feed counts as being at its end. */
export const NEAR_END_DISTANCE = 32;
/** How many pixels the reader has to scroll up to leave the end. */
export const LEAVE_END_DISTANCE = 48;

/** Whether the feed stays at its end while it grows. */
export interface ScrollPin {
  isPinned: boolean;
  /** The position from which upward scrolling is measured. */
  anchor: number;
  scrollHeight: number;
  clientHeight: number;
}

export const initialPin: ScrollPin = {
  isPinned: true,
  anchor: 0,
  scrollHeight: -1,
  clientHeight: -1,
};

type Box = Pick<Element, 'scrollTop' | 'scrollHeight' | 'clientHeight'>;

export const getEndPosition = ({ scrollHeight, clientHeight }: Omit<Box, 'scrollTop'>): number =>
  Math.max(0, scrollHeight - clientHeight);

export const distanceFromEnd = (box: Box): number =>
  Math.max(0, getEndPosition(box) - box.scrollTop);

/**
 * Handles a scroll event. Returns whether the feed stays pinned to its end, and whether it must
 * be scrolled there (`pull`). Growing content causes a pull, upward scrolling by the reader ends
 * the pin, and shrinking content does not count as scrolling.
 */
export function nextScrollPin(
  pin: ScrollPin,
  scrollTop: number,
  scrollHeight: number,
  clientHeight: number,
  isUserActive: boolean,
  isHolding: boolean,
): { state: ScrollPin; pull: boolean } {
  const box = { scrollTop, scrollHeight, clientHeight };
  const distance = distanceFromEnd(box);
  const isResized = scrollHeight !== pin.scrollHeight || clientHeight !== pin.clientHeight;
  const next = (isPinned: boolean, anchor: number, pull: boolean) => ({
    state: { isPinned, anchor, scrollHeight, clientHeight },
    pull,
  });

  if (distance <= NEAR_END_DISTANCE) {
    return next(true, scrollTop, distance > 1 && (isHolding || !isUserActive));
  }
  if (!pin.isPinned) return next(false, pin.anchor, false);
  if (isHolding) return next(true, getEndPosition(box), true);

  const hasShrunk = scrollHeight < pin.scrollHeight;
  const anchor = hasShrunk ? Math.min(pin.anchor, getEndPosition(box)) : pin.anchor;
  const hasLeft = anchor - scrollTop >= LEAVE_END_DISTANCE && (isUserActive || !isResized);
  return next(!hasLeft, anchor, !hasLeft && !isUserActive);
}
