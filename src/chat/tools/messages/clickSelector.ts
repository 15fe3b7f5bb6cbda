/** Clicks the first matching element, even if it is hidden. Returns false if there is none. */
export function clickSelector(selector: string): boolean {
  const element = globalThis.document?.querySelector<HTMLElement>(selector);
  element?.click();
  return Boolean(element);
}
