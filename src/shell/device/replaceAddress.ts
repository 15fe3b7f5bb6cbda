/** Changes what the address bar shows without loading anything. */
export function replaceAddress(page: Window, address: string, state: unknown = null): void {
  try {
    page.history.replaceState(state, '', address);
  } catch {
    // The page works as well under its old address.
  }
}
