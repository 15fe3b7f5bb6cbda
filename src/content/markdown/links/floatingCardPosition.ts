interface Size {
  width: number;
  height: number;
}

export interface CardPosition {
  left: number;
  top: number;
  side: 'above' | 'below';
}

const gap = 8;

/**
 * Places a card above its anchor, or below it if there is not enough space, and keeps it inside
 * the viewport.
 */
export function floatingCardPosition(
  anchor: { left: number; top: number; bottom: number; width: number },
  card: Size,
  viewport: Size,
): CardPosition {
  const centred = anchor.left + anchor.width / 2 - card.width / 2;
  const left = Math.min(Math.max(gap, viewport.width - card.width - gap), Math.max(gap, centred));
  const above = anchor.top - gap - card.height;
  if (above >= gap) return { left, top: above, side: 'above' };
  const below = Math.min(anchor.bottom + gap, viewport.height - card.height - gap);
  return { left, top: Math.max(gap, below), side: 'below' };
}
