import type { MouseEvent } from 'react';

/**
 * For the tools of a message. Who writes on a phone keeps the keyboard, so that nothing moves away
 * under the finger before the press has ended.
 */
export const keepFocus = {
  onMouseDown: (event: MouseEvent) => event.preventDefault(),
};
