import type { MouseEvent } from 'react';

/**
 * A mouse-down handler for buttons beside a text field, which keeps the focus in the field. If
 * the field lost the focus on a phone, the keyboard would close and the button would move away
 * before the click.
 */
export const preventFocusLoss = (event: MouseEvent) => event.preventDefault();
