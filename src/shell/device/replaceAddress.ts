/** Changes what the address bar shows without loading anything. */
export function replaceAddress(
  page: Window,
  address: string,
  state: unknown = page.history.state,
): void {
  try {
    page.history.replaceState(state, '', address);
  } catch {
    // The page works as well under its old address.
  }
}
