/** Returns the path and query of an engine URL, and null for all other URLs. */
export function getApiPath(address: string): string | null {
  if (!URL.canParse(address, window.location.href)) return null;
  const { origin, pathname, search } = new URL(address, window.location.href);
  const isApi = origin === window.location.origin && pathname.startsWith('/api/');
  return isApi ? pathname + search : null;
}
