/** The platform's window in front, or else the page. While one is open, nothing outside it can be used. */
export const findTopWindow = (): HTMLElement =>
  [...document.querySelectorAll<HTMLElement>('dialog[open]')].at(-1) ?? document.body;
