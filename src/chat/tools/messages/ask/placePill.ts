import { floatingCardPosition } from '../../../../content/markdown/links/floatingCardPosition';
import type { MarkedText } from './markedText';

interface Size {
  width: number;
  height: number;
}

/** Phones draw their own tools above a selection, so a finger finds these below it. */
export function placePill(box: MarkedText['box'], pill: Size, page: Size, isTouch: boolean) {
  const { left, top } = floatingCardPosition(box, pill, page);
  const lowest = page.height - pill.height - 8;
  return { left, top: isTouch ? Math.max(8, Math.min(lowest, box.bottom + 12)) : top };
}
