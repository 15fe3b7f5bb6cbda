/** How the worker answers a request; null leaves it to the network. */
export type Strategy = 'navigation' | 'cache-first' | 'revalidate' | null;

const staticFile =
  /\.(?:js|mjs|css|png|svg|ico|webp|jpg|jpeg|gif|woff|woff2|ttf|otf|webmanifest|json)$/i;
/** Published anew at any time: a stored copy would tell of yesterday. */
const current = /^\/(?:updates|feed|connector-hub)\//;
/** Live apps and published pages are none of the client's, and close when they are revoked. */
const apart = /^\/(?:canvas\.v[23]\.html$|v1\/|s\/)/;
const download = /\.(?:dmg|pkg|zip|exe|apk|sh|mjs)$/i;

export interface Place {
  /** The folder that the worker serves, as a whole address. */
  scope: string;
}

export const indexUrl = ({ scope }: Place) => `${scope}index.html`;

export const isApi = ({ pathname }: URL) => pathname === '/api' || pathname.includes('/api/');

/** The page itself, as opposed to the other pages of the product. */
export function isShellDocument574(href: string, { scope }: Place): boolean {
  if (!URL.canParse(href, scope)) return false;
  const root = new URL(scope).pathname;
  const path = new URL(href, scope).pathname;
  return path === root || path === `${root}index.html`;
}

type ShellRequest = Pick<Request, 'method' | 'mode' | 'url' | 'headers'>;

function isHtmlShell(request: ShellRequest, url: URL, place: Place): boolean {
  return (
    request.mode === 'navigate' ||
    url.pathname === new URL(place.scope).pathname ||
    url.href === indexUrl(place) ||
    url.pathname.endsWith('/index.html') ||
    (request.headers.get('accept') ?? '').includes('text/html')
  );
}

export function chooseStrategy(request: ShellRequest, place: Place): Strategy {
  const url = new URL(request.url);
  if (request.method !== 'GET' || url.origin !== new URL(place.scope).origin) return null;
  const isForNetwork = [current, apart, download].some((paths) => paths.test(url.pathname));
  if (isApi(url) || isForNetwork) return null;
  if ((request.headers.get('accept') ?? '').includes('text/event-stream')) return null;
  if (isHtmlShell(request, url, place)) return 'navigation';
  if (url.pathname.includes('/assets/')) return 'cache-first';
  return staticFile.test(url.pathname) ? 'revalidate' : null;
}

/** The static files of this origin that the page's script and link tags name. */
export function assetUrlsFromHtml(html: string, place: Place): string[] {
  const tags = /<(?:script|link)\b[^>]*?\s(?:src|href)=["']([^"'#?]+)(?:\?[^"']*)?["']/gi;
  const found = [...html.matchAll(tags)].flatMap(([, path = '']) => {
    if (/^(?:[a-z][a-z0-9+.-]*:)?\/\/|^data:/i.test(path) || !staticFile.test(path)) return [];
    const url = new URL(path, indexUrl(place));
    return url.origin === new URL(place.scope).origin && !isApi(url) ? [url.href] : [];
  });
  return [...new Set(found)];
}
