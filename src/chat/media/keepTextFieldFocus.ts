import type { MouseEvent } from 'react';

/**
 * Keeps the focus in the text field when a file is pressed. On phones, losing the focus closes
 * the keyboard, and the file would move away before the click.
 */
export const keepTextFieldFocus = (event: MouseEvent) => {
  if (document.activeElement?.matches('textarea, input')) event.preventDefault();
};
