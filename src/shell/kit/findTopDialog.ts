/**
 * Returns the topmost open `<dialog>`, or the body if there is none. Elements outside an open
 * dialog cannot be used.
 */
export const findTopDialog = (): HTMLElement =>
  [...document.querySelectorAll<HTMLElement>('dialog[open]')].at(-1) ?? document.body;
