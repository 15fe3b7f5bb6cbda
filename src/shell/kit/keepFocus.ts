import type { MouseEvent } from 'react';

/**
 * For buttons beside a text field, so that typing goes on. When the field loses the focus on a phone,
 * the page makes room for what the keyboard covered, and the button moves away under the finger before
 * the click.
 */
export const keepFocus = (event: MouseEvent) => event.preventDefault();
