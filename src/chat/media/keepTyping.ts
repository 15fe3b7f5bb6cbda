import type { MouseEvent } from 'react';

/**
 * Leaves the focus in a text field when a file is pressed. On a phone the page would otherwise make
 * room for what the keyboard covered, and the file would move away before the click.
 */
export const keepTyping = (event: MouseEvent) => {
  if (document.activeElement?.matches('textarea, input')) event.preventDefault();
};
