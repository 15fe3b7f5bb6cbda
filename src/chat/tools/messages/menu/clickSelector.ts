/** Presses the first element of the page that matches, also one that has no room to show. */
export function clickSelector(selector: string): boolean {
  const element = globalThis.document?.querySelector<HTMLElement>(selector);
  element?.click();
  return Boolean(element);
}
