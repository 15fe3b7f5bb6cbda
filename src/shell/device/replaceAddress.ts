/** Changes the address bar without loading a page. */
export function replaceAddress(
  page: Window,
  address: string,
  state: unknown = page.history.state,
): void {
  try {
    page.history.replaceState(state, '', address);
  } catch {
    // The browser may refuse the change. The page also works under its old address.
  }
}
