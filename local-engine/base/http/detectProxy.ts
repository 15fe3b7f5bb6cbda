import type { IncomingMessage } from 'node:http';

/** Headers that proxies and tunnels add to the requests they forward. */
const PROXY_HEADERS =
  /^(?:forwarded|via|cdn-loop|x-real-ip|true-client-ip|x-(?:cluster-)?client-ip|.+-connecting-ip|(?:x-forwarded|x-original|x-envoy|tailscale|cf)-.+)$/;

const isLoopbackPage = (hostname: string): boolean =>
  /^(?:127\.[\d.]+|\[::1\]|(?:.+\.)?localhost)$/.test(hostname);

type RequestHead = Pick<IncomingMessage, 'httpVersion' | 'headers'> & {
  method?: string | undefined;
};

/** Returns the host name of the requesting page, unless the page is on this computer. */
function findRemotePage({ origin, referer }: IncomingMessage['headers']): string | undefined {
  return [origin, referer]
    .filter((address) => address !== undefined && URL.canParse(address))
    .map((address) => new URL(address as string))
    .filter(({ protocol }) => /^https?:$/.test(protocol))
    .map(({ hostname }) => hostname)
    .find((hostname) => !isLoopbackPage(hostname));
}

/**
 * Whether a website can make a browser on this computer send the request. Browsers add
 * `Sec-Fetch-Site` to requests to this computer. Only sockets, links in older browsers, and
 * requests that need no CORS preflight may lack it. For other addresses without HTTPS browsers
 * always omit it.
 */
function canComeFromWebsite({ method = 'GET', headers }: RequestHead): boolean {
  const site = headers['sec-fetch-site'];
  if (site !== undefined) return site !== 'same-origin';
  const isReading = method === 'GET' || method === 'HEAD';
  if (!isReading)
    return method === 'OPTIONS' || !/^application\/json\b/.test(headers['content-type'] ?? '');
  return headers.upgrade !== undefined || /\btext\/html\b/.test(headers.accept ?? '');
}

interface ProxySign {
  text: string;
  /**
   * Only some requests through such a proxy show this sign. Earlier ones may have passed as the
   * owner's.
   */
  isIntermittent?: true;
}

/**
 * Returns the sign that a proxy or tunnel has forwarded the request, or null if it came directly
 * from a program on this computer. No website can make a browser send any of these signs:
 * browsers use HTTP/1.1, and custom headers need a CORS preflight.
 */
export function detectProxy(call: RequestHead): ProxySign | null {
  const { httpVersion, headers } = call;
  const added = Object.keys(headers).find((name) => PROXY_HEADERS.test(name));
  if (added) return { text: `the header ${added}` };
  if (httpVersion === '1.0') return { text: 'HTTP/1.0' };
  const page = !canComeFromWebsite(call) && findRemotePage(headers);
  return page ? { text: `a page at ${page}`, isIntermittent: true } : null;
}
