import type { MouseEvent } from 'react';

/**
 * Closes a dialog when the main mouse button is pressed beside its content. The browser would
 * otherwise move the focus to what is under the mouse, away from the element that gets it back.
 */
export function closeByPress(event: MouseEvent, onClose: () => void): void {
  event.preventDefault();
  if (event.button === 0) onClose();
}
