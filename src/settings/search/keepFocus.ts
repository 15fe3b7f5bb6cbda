import type { MouseEvent } from 'react';

/** A press with the mouse leaves the focus in the search field, so that typing goes on. */
export const keepFocus = (event: MouseEvent): void => event.preventDefault();
