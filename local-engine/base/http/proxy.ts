import type { IncomingMessage } from 'node:http';

/** What proxies and tunnels add to the calls that they pass on. */
const ADDED =
  /^(?:forwarded|via|cdn-loop|x-real-ip|true-client-ip|x-(?:cluster-)?client-ip|.+-connecting-ip|(?:x-forwarded|x-original|x-envoy|tailscale|cf)-.+)$/;

const isLoopbackPage = (hostname: string): boolean =>
  /^(?:127\.[\d.]+|\[::1\]|(?:.+\.)?localhost)$/.test(hostname);

/** The name of the page that asks, where it is none of this computer. */
function foreignPage({ origin, referer }: IncomingMessage['headers']): string | undefined {
  return [origin, referer]
    .filter((address) => address !== undefined && URL.canParse(address))
    .map((address) => new URL(address as string).hostname)
    .find((hostname) => !isLoopbackPage(hostname));
}

/**
 * By what one sees that a proxy or tunnel has passed a call on; null when it came straight from a
 * program of this computer. No website can make a browser send any of these signs: browsers speak
 * HTTP/1.1, ask before they send a header of a page's own, and say themselves that a page asks its
 * own address.
 */
export function signOfProxy({
  httpVersion,
  headers,
}: Pick<IncomingMessage, 'httpVersion' | 'headers'>): string | null {
  const added = Object.keys(headers).find((name) => ADDED.test(name));
  if (added) return `the header ${added}`;
  if (httpVersion === '1.0') return 'HTTP/1.0';
  const page = headers['sec-fetch-site'] === 'same-origin' && foreignPage(headers);
  return page ? `a page at ${page}` : null;
}
