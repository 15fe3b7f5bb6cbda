/** How the service worker answers a request. Null leaves the request to the browser. */
export type Strategy = 'navigation' | 'cache-first' | 'revalidate' | null;

const staticFilePattern =
  /\.(?:js|mjs|css|png|svg|ico|webp|jpg|jpeg|gif|woff|woff2|ttf|otf|webmanifest|json)$/i;
/** These files can change at any time, so a cached copy would be outdated. */
const uncachedPaths = /^\/(?:updates|feed|connector-hub)\//;
/**
 * Live apps and published pages do not belong to the client. They must disappear immediately when
 * they are revoked.
 */
const separatePages = /^\/(?:canvas\.v[23]\.html$|v1\/|s\/)/;
const downloadPattern = /\.(?:dmg|pkg|zip|exe|apk|sh|mjs)$/i;

export interface WorkerScope {
  /** The URL of the folder that the service worker controls. */
  scope: string;
}

export const getIndexUrl = ({ scope }: WorkerScope) => `${scope}index.html`;

export const isApi = ({ pathname }: URL) => pathname === '/api' || pathname.includes('/api/');

/** Returns true for the client's main page, and false for the other pages of the product. */
export function isShellDocument574(href: string, { scope }: WorkerScope): boolean {
  if (!URL.canParse(href, scope)) return false;
  const rootPath = new URL(scope).pathname;
  const path = new URL(href, scope).pathname;
  return path === rootPath || path === `${rootPath}index.html`;
}

type ShellRequest = Pick<Request, 'method' | 'mode' | 'url' | 'headers'>;

function isHtmlShell(request: ShellRequest, url: URL, workerScope: WorkerScope): boolean {
  return (
    request.mode === 'navigate' ||
    url.pathname === new URL(workerScope.scope).pathname ||
    url.href === getIndexUrl(workerScope) ||
    url.pathname.endsWith('/index.html') ||
    (request.headers.get('accept') ?? '').includes('text/html')
  );
}

export function chooseStrategy(request: ShellRequest, workerScope: WorkerScope): Strategy {
  const url = new URL(request.url);
  if (request.method !== 'GET' || url.origin !== new URL(workerScope.scope).origin) return null;
  const isNetworkOnly = [uncachedPaths, separatePages, downloadPattern].some((paths) =>
    paths.test(url.pathname),
  );
  if (isApi(url) || isNetworkOnly) return null;
  if ((request.headers.get('accept') ?? '').includes('text/event-stream')) return null;
  if (isHtmlShell(request, url, workerScope)) return 'navigation';
  if (url.pathname.includes('/assets/')) return 'cache-first';
  return staticFilePattern.test(url.pathname) ? 'revalidate' : null;
}

/** Lists the static files of this origin in the page's script and link tags. */
export function assetUrlsFromHtml(html: string, workerScope: WorkerScope): string[] {
  const tags = /<(?:script|link)\b[^>]*?\s(?:src|href)=["']([^"'#?]+)(?:\?[^"']*)?["']/gi;
  const found = [...html.matchAll(tags)].flatMap(([, path = '']) => {
    if (/^(?:[a-z][a-z0-9+.-]*:)?\/\/|^data:/i.test(path) || !staticFilePattern.test(path))
      return [];
    const url = new URL(path, getIndexUrl(workerScope));
    return url.origin === new URL(workerScope.scope).origin && !isApi(url) ? [url.href] : [];
  });
  return [...new Set(found)];
}
