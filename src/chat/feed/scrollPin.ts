/** How near the end counts as being there. */
export const nearEnd = 32;
/** How far the reader has to scroll up to leave the end. */
export const leaveAfter = 48;

/** Whether the feed stays at its end while it grows. */
export interface ScrollPin {
  isPinned: boolean;
  /** The position that upward scrolling is measured from. */
  anchor: number;
  scrollHeight: number;
  clientHeight: number;
}

export const firstPin: ScrollPin = {
  isPinned: true,
  anchor: 0,
  scrollHeight: -1,
  clientHeight: -1,
};

type Box = Pick<Element, 'scrollTop' | 'scrollHeight' | 'clientHeight'>;

export const endOf = ({ scrollHeight, clientHeight }: Omit<Box, 'scrollTop'>): number =>
  Math.max(0, scrollHeight - clientHeight);

export const distanceFromEnd = (box: Box): number => Math.max(0, endOf(box) - box.scrollTop);

/**
 * What a scroll event means: whether the feed still belongs at its end, and whether it must be
 * pulled there. Growing content pulls, a reader who scrolls up lets go, and a page that shrinks is
 * no reader.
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

  if (distance <= nearEnd) {
    return next(true, scrollTop, distance > 1 && (isHolding || !isUserActive));
  }
  if (!pin.isPinned) return next(false, pin.anchor, false);
  if (isHolding) return next(true, endOf(box), true);

  const hasShrunk = scrollHeight < pin.scrollHeight;
  const anchor = hasShrunk ? Math.min(pin.anchor, endOf(box)) : pin.anchor;
  const hasLeft = anchor - scrollTop >= leaveAfter && (isUserActive || !isResized);
  return next(!hasLeft, anchor, !hasLeft && !isUserActive);
}
