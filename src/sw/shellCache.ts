import { assetUrlsFromHtml, getIndexUrl, isShellDocument574, type WorkerScope } from './routes';

/** The build sets a new value for each release. */
const VERSION: string = import.meta.env.VITE_RELEASE ?? 'unbuilt';
const CACHE_PREFIX = 'tolva-';
export const CACHE = `tolva-static-${VERSION}`;

/** The addresses of the main page. */
const SHELL_PAGES = ['index.html', './'];
const ICONS_AND_MANIFEST = [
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

/** Caches a file, unless it is already cached. */
async function storeFile(cache: Cache, url: string): Promise<void> {
  if (await cache.match(url)) return;
  // The page may just have loaded the file. The server then only confirms that it is current.
  const file = await fetch(url, { cache: 'no-cache' });
  // The page also starts without an image that does not exist.
  if (file.status === 404 && !/\.(?:js|css)$/.test(url)) return;
  if (!isOkWithoutRedirect(file)) throw new Error(`${url} could not be loaded: ${file.status}`);
  await cache.put(url, file);
}

/**
 * Caches the page after the files that it refers to. If one of them cannot be loaded or stored, the
 * earlier page stays, because the new one could not start without a network connection.
 */
async function storePage(
  cache: Cache,
  url: string,
  page: Response,
  workerScope: WorkerScope,
): Promise<void> {
  const files = assetUrlsFromHtml(await page.clone().text(), workerScope);
  const results = await Promise.allSettled(files.map((file) => storeFile(cache, file)));
  if (results.every(({ status }) => status === 'fulfilled')) await cache.put(url, page);
}

/**
 * Caches the main page and the files that it refers to. Other files that fail to load are cached
 * when they are used. Throws if an update cannot store its page: the browser then keeps the earlier
 * worker, which can start without a network connection.
 */
export async function precache(workerScope: WorkerScope): Promise<void> {
  const cache = await caches.open(CACHE);
  const store = async (path: string) => {
    const url = new URL(path, workerScope.scope).href;
    const response = await fetchFresh(url);
    if (!isShellDocument574(url, workerScope)) {
      if (isOkWithoutRedirect(response)) await cache.put(url, response);
    } else if (installShellOk576(response)) await storePage(cache, url, response, workerScope);
  };
  // The page comes first, because its files matter most if there is little space.
  for (const path of SHELL_PAGES) await store(path).catch(() => {});
  const isStored = await cache.match(getIndexUrl(workerScope));
  if (!isStored && (await caches.match(getIndexUrl(workerScope))))
    throw new Error('The page of this release could not be stored.');
  await Promise.allSettled(ICONS_AND_MANIFEST.map(store));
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
      // What the user does meanwhile comes first.
      const file = await fetch(url, { priority: 'low' });
      if (isSameOriginResponse(file)) await cache.put(url, file);
    }
  } catch {
    // The connection was lost. The next visit caches the remaining files.
  }
}

/**
 * Finds a file in the cache of this release. Until that contains the main page, the caches of older
 * releases still exist and are searched too.
 */
const findCached = async (cache: Cache, request: RequestInfo) =>
  (await cache.match(request)) ?? caches.match(request);

/** Deletes the caches of older releases as soon as this one can start without them. */
export async function deleteOldCaches(workerScope: WorkerScope): Promise<void> {
  const cache = await caches.open(CACHE);
  if (!(await cache.match(getIndexUrl(workerScope)))) return;
  const names = await caches.keys();
  // The names are sorted by age. A newer release may be installing at this moment.
  const old = names.slice(0, names.indexOf(CACHE)).filter((name) => name.startsWith(CACHE_PREFIX));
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
      // Without this, the engine would not know that it must answer a wrong address with a page.
      headers: { accept: 'text/html' },
    });
    // The browser must follow a redirect itself. Otherwise the address bar would keep the old
    // URL.
    if (response.redirected) response = await fetch(request);
  } catch (error) {
    const shell = (await findCached(cache, index)) ?? (await findCached(cache, workerScope.scope));
    if (shell) return shell;
    throw error;
  }
  const isShell = isShellDocument574(request.url, workerScope) && installShellOk576(response);
  if (isShell && isSameOriginResponse(response)) {
    const stored = storePage(cache, index, response.clone(), workerScope);
    waitUntil(stored.then(() => deleteOldCaches(workerScope)).catch(() => {}));
  }
  return response;
}

/** Files with a hash in their name never change, so the cached copy is always valid. */
export async function cacheFirst(request: Request, waitUntil: WaitUntil): Promise<Response> {
  const cache = await caches.open(CACHE);
  const cached = await findCached(cache, request);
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
  const cached = await findCached(cache, request);
  if (!cached) return update;
  waitUntil(update.catch(() => {}));
  return cached;
}
