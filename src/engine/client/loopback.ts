/**
 * Recognises loopback host names, including bracketed IPv6: "[::1]" is trimmed, lowercased and
 * compared as "::1".
 */
export const stripHostBrackets = (host: string): string =>
  host
    .trim()
    .toLowerCase()
    .replace(/^\[|\]$/g, '');

export function isLoopbackHost(hostname = window.location.hostname): boolean {
  return ['127.0.0.1', 'localhost', '::1'].includes(stripHostBrackets(hostname));
}
