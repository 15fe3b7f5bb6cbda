import { assetUrlsFromHtml, getIndexUrl, isShellDocument574, type WorkerScope } from './routes';

/** The build sets a new value for each release. */
const VERSION: string = import.meta.env.VITE_RELEASE ?? 'unbuilt';
const CACHE_PREFIX = 'tolva-';
export const CACHE = `tolva-static-${VERSION}`;

const CORE = [
  './',
  'index.html',
  'manifest.webmanifest',
  'favicon.svg',
  'icons/icon-192.png',
  'icons/icon-512.png',
  'icons/icon-512-maskable.png',
  'icons/apple-touch-icon.png',
  'favicon.ico',
  'icons/icon-32.png',
  'icons/icon-256.png',
];

const isHtmlResponse574 = (response: Response) =>
  (response.headers.get('content-type') ?? '').toLowerCase().includes('text/html');

const isOkWithoutRedirect = (response: Response) => response.ok && !response.redirected;

/** An error page or a sign-in page must never replace the cached main page. */
const installShellOk576 = (response: Response) =>
  isOkWithoutRedirect(response) && isHtmlResponse574(response);

const isSameOriginResponse = (response: Response) => response.ok && response.type === 'basic';

/**
 * Keeps the service worker running until the work is done, even if the response was returned
 * before.
 */
type WaitUntil = (work: Promise<unknown>) => void;

/** Caches a response without delaying it. A full or slow disk has no effect on the page. */
const cacheInBackground = (
  cache: Cache,
  url: RequestInfo,
  response: Response,
  waitUntil: WaitUntil,
) => waitUntil(cache.put(url, response.clone()).catch(() => {}));

const fetchFresh = (url: string) => fetch(url, { cache: 'reload', credentials: 'same-origin' });

/**
 * Caches the main page and the files that it refers to. Files that fail to load are cached when
 * they are used.
 */
export async function precache(workerScope: WorkerScope): Promise<void> {
  const cache = await caches.open(CACHE);
  const index = getIndexUrl(workerScope);
  const stored = new Set<string>();
  let assets: string[] = [];
  try {
    const page = await fetchFresh(index);
    if (installShellOk576(page)) {
      await cache.put(index, page.clone());
      stored.add(index);
      assets = assetUrlsFromHtml(await page.text(), workerScope);
    }
  } catch {
    // The worker was installed without a network connection.
  }
  const core = CORE.map((path) => new URL(path, workerScope.scope).href);
  await Promise.allSettled(
    [...new Set([...core, ...assets])]
      .filter((url) => !stored.has(url))
      .map(async (url) => {
        const response = await fetchFresh(url);
        const isCacheable = isShellDocument574(url, workerScope)
          ? installShellOk576
          : isOkWithoutRedirect;
        if (isCacheable(response)) await cache.put(url, response);
      }),
  );
}

/** Caches the remaining files of the client, one after another, for offline use. */
export async function cacheShellFiles(workerScope: WorkerScope): Promise<void> {
  const cache = await caches.open(CACHE);
  try {
    const list = await fetchFresh(new URL('shell-files.json', workerScope.scope).href);
    if (!isOkWithoutRedirect(list)) return;
    for (const path of (await list.json()) as string[]) {
      const url = new URL(path, workerScope.scope).href;
      if (await cache.match(url)) continue;
      const file = await fetch(url);
      if (isSameOriginResponse(file)) await cache.put(url, file);
    }
  } catch {
    // The connection was lost. The next visit caches the remaining files.
  }
}

export async function deleteOldCaches(): Promise<void> {
  const old = (await caches.keys()).filter(
    (name) => name.startsWith(CACHE_PREFIX) && name !== CACHE,
  );
  await Promise.all(old.map((name) => caches.delete(name)));
}

/** Loads the page from the network, and from the cache if the network fails. */
export async function networkFirstNavigation(
  request: Request,
  workerScope: WorkerScope,
  waitUntil: WaitUntil,
): Promise<Response> {
  const cache = await caches.open(CACHE);
  const index = getIndexUrl(workerScope);
  let response: Response;
  try {
    response = await fetch(request.url, {
      cache: 'no-store',
      credentials: 'same-origin',
      redirect: 'follow',
    });
    // The browser must follow a redirect itself. Otherwise the address bar would keep the old
    // URL.
    if (response.redirected) response = await fetch(request);
  } catch (error) {
    const shell = (await cache.match(index)) ?? (await cache.match(workerScope.scope));
    if (shell) return shell;
    throw error;
  }
  const isShell = isShellDocument574(request.url, workerScope) && installShellOk576(response);
  if (isShell && isSameOriginResponse(response))
    cacheInBackground(cache, index, response, waitUntil);
  return response;
}

/** Files with a hash in their name never change, so the cached copy is always valid. */
export async function cacheFirst(request: Request, waitUntil: WaitUntil): Promise<Response> {
  const cache = await caches.open(CACHE);
  const cached = await cache.match(request);
  if (cached) return cached;
  const response = await fetch(request);
  if (isSameOriginResponse(response)) cacheInBackground(cache, request, response, waitUntil);
  return response;
}

export async function staleWhileRevalidate(
  request: Request,
  waitUntil: WaitUntil,
): Promise<Response> {
  const cache = await caches.open(CACHE);
  const update = fetch(request).then((answer) => {
    if (isSameOriginResponse(answer)) cacheInBackground(cache, request, answer, waitUntil);
    return answer;
  });
  const cached = await cache.match(request);
  if (!cached) return update;
  waitUntil(update.catch(() => {}));
  return cached;
}
