export type Box = Pick<DOMRect, 'left' | 'top' | 'right' | 'bottom'>;

/** The distance of the button from the edges of the window, and from the controls below it. */
const EDGE = 12;
const GAP = 8;
const HEIGHT = 32;
/** The button is a few pixels narrower in most languages and fonts. */
const WIDTH = 108;

/**
 * Returns the distance of the overlay button from the lower edge of the window: it stands in the
 * lower right corner, or directly above the controls that lie there. Returns null if a menu or a
 * sheet covers this place, or if there is no room above the controls.
 */
export function findButtonPlace(
  window: { width: number; height: number },
  controls: readonly Box[],
  sheets: readonly Box[],
): number | null {
  let bottom = EDGE;
  const isInPlace = (box: Box) =>
    box.right > window.width - EDGE - WIDTH - GAP &&
    box.left < window.width - EDGE &&
    box.bottom > window.height - bottom - HEIGHT &&
    box.top < window.height - bottom + GAP;
  for (const control of [...controls].sort((a, b) => b.bottom - a.bottom)) {
    if (isInPlace(control)) bottom = window.height - control.top + GAP;
  }
  const hasRoom = bottom + HEIGHT < window.height;
  return hasRoom && !sheets.some(isInPlace) ? Math.round(bottom) : null;
}
