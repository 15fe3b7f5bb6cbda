import type { IncomingMessage } from 'node:http';

/** What proxies and tunnels add to the calls that they pass on. */
const ADDED =
  /^(?:forwarded|via|cdn-loop|x-real-ip|true-client-ip|x-(?:cluster-)?client-ip|.+-connecting-ip|(?:x-forwarded|x-original|x-envoy|tailscale|cf)-.+)$/;

const isLoopbackPage = (hostname: string): boolean =>
  /^(?:127\.[\d.]+|\[::1\]|(?:.+\.)?localhost)$/.test(hostname);

type Call = Pick<IncomingMessage, 'httpVersion' | 'headers'> & { method?: string | undefined };

/** The name of the page that asks, where it is none of this computer. */
function foreignPage({ origin, referer }: IncomingMessage['headers']): string | undefined {
  return [origin, referer]
    .filter((address) => address !== undefined && URL.canParse(address))
    .map((address) => new URL(address as string))
    .filter(({ protocol }) => /^https?:$/.test(protocol))
    .map(({ hostname }) => hostname)
    .find((hostname) => !isLoopbackPage(hostname));
}

/**
 * Whether a website may have sent this to this computer itself. Browsers say then what the page is to the
 * address that it asks; only sockets, what older ones open by a link, and what any page may send unasked can
 * come without that word. Pages without https leave it out wherever they do not ask this computer.
 */
function mayBeWebsite({ method = 'GET', headers }: Call): boolean {
  const site = headers['sec-fetch-site'];
  if (site !== undefined) return site !== 'same-origin';
  const isReading = method === 'GET' || method === 'HEAD';
  if (!isReading)
    return method === 'OPTIONS' || !/^application\/json\b/.test(headers['content-type'] ?? '');
  return headers.upgrade !== undefined || /\btext\/html\b/.test(headers.accept ?? '');
}

interface Sign {
  text: string;
  /** Only some of the calls that such a proxy passes on show it: others came as the owner before. */
  isSilent?: true;
}

/**
 * By what one sees that a proxy or tunnel has passed a call on; null when it came straight from a
 * program of this computer. No website can make a browser send any of these signs: browsers speak
 * HTTP/1.1, and ask before they send a header of a page's own.
 */
export function signOfProxy(call: Call): Sign | null {
  const { httpVersion, headers } = call;
  const added = Object.keys(headers).find((name) => ADDED.test(name));
  if (added) return { text: `the header ${added}` };
  if (httpVersion === '1.0') return { text: 'HTTP/1.0' };
  const page = !mayBeWebsite(call) && foreignPage(headers);
  return page ? { text: `a page at ${page}`, isSilent: true } : null;
}
