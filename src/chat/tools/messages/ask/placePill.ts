import { floatingCardPosition } from '../../../../content/markdown/links/floatingCardPosition';
import type { SelectedText } from './selectedText';

interface Size {
  width: number;
  height: number;
}

/**
 * Positions the toolbar above the selection, on touch devices below it, because phones show their
 * own toolbar above.
 */
export function placePill(box: SelectedText['box'], pill: Size, page: Size, isTouch: boolean) {
  const { left, top } = floatingCardPosition(box, pill, page);
  const lowest = page.height - pill.height - 8;
  return { left, top: isTouch ? Math.max(8, Math.min(lowest, box.bottom + 12)) : top };
}
