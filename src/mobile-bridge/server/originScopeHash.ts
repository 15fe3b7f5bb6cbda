/**
 * Shortens a server's address to eight characters for use in storage keys. The algorithm is
 * 32-bit FNV-1a.
 */
export function originScopeHash(origin: string): string {
  let hash = 2166136261;
  for (let at = 0; at < origin.length; at += 1) {
    hash = Math.imul(hash ^ origin.charCodeAt(at), 16777619);
  }
  return (hash >>> 0).toString(16).padStart(8, '0');
}
