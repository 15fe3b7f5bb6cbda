/** The path and query of a call to the engine; null for everything else. */
export function apiPathOf(address: string): string | null {
  if (!URL.canParse(address, window.location.href)) return null;
  const { origin, pathname, search } = new URL(address, window.location.href);
  const isApi = origin === window.location.origin && pathname.startsWith('/api/');
  return isApi ? pathname + search : null;
}
