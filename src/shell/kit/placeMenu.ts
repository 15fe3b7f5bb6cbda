interface Box {
  width: number;
  height: number;
}

const gap = 6;
const margin = 8;

/**
 * Places a menu below its button and aligned to the button's right edge, or above it if there is
 * no room below.
 */
export function placeMenu(
  button: Pick<DOMRect, 'top' | 'bottom' | 'right'>,
  menu: Box,
  viewport: Box,
): { left: number; top: number } {
  const left = Math.min(button.right - menu.width, viewport.width - margin - menu.width);
  const below = button.bottom + gap;
  const above = button.top - gap - menu.height;
  const fitsBelow = below + menu.height <= viewport.height - margin;
  return {
    left: Math.max(margin, left),
    top:
      fitsBelow || above < margin
        ? Math.max(margin, Math.min(below, viewport.height - margin - menu.height))
        : above,
  };
}
