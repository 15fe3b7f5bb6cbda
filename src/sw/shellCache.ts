import { assetUrlsFromHtml, indexUrl, isShellDocument574, type Place } from './routes';

/** Changes by itself with every release. */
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

const isDirect = (response: Response) => response.ok && !response.redirected;

/** An error page or a sign-in page must never take the place of the shell. */
const installShellOk576 = (response: Response) => isDirect(response) && isHtmlResponse574(response);

const isOwnAnswer = (response: Response) => response.ok && response.type === 'basic';

/** Lets work go on after the answer was given. */
type KeepAlive = (work: Promise<unknown>) => void;

/** A full or slow disk never keeps the page from its answer. */
const storeBehind = (cache: Cache, url: RequestInfo, answer: Response, keepAlive: KeepAlive) =>
  keepAlive(cache.put(url, answer.clone()).catch(() => {}));

const fetchFresh = (url: string) => fetch(url, { cache: 'reload', credentials: 'same-origin' });

/** Stores the page and the files that it names. What cannot be fetched now comes with use. */
export async function precache(place: Place): Promise<void> {
  const cache = await caches.open(CACHE);
  const index = indexUrl(place);
  const stored = new Set<string>();
  let assets: string[] = [];
  try {
    const page = await fetchFresh(index);
    if (installShellOk576(page)) {
      await cache.put(index, page.clone());
      stored.add(index);
      assets = assetUrlsFromHtml(await page.text(), place);
    }
  } catch {
    // Installed without a network.
  }
  const core = CORE.map((path) => new URL(path, place.scope).href);
  await Promise.allSettled(
    [...new Set([...core, ...assets])]
      .filter((url) => !stored.has(url))
      .map(async (url) => {
        const response = await fetchFresh(url);
        const isGood = isShellDocument574(url, place) ? installShellOk576 : isDirect;
        if (isGood(response)) await cache.put(url, response);
      }),
  );
}

/** Stores, one after the other, the files of windows that nobody has opened yet. */
export async function keepShell(place: Place): Promise<void> {
  const cache = await caches.open(CACHE);
  try {
    const list = await fetchFresh(new URL('shell-files.json', place.scope).href);
    if (!isDirect(list)) return;
    for (const path of (await list.json()) as string[]) {
      const url = new URL(path, place.scope).href;
      if (await cache.match(url)) continue;
      const file = await fetch(url);
      if (isOwnAnswer(file)) await cache.put(url, file);
    }
  } catch {
    // Without a connection the next visit goes on.
  }
}

export async function deleteOldCaches(): Promise<void> {
  const old = (await caches.keys()).filter(
    (name) => name.startsWith(CACHE_PREFIX) && name !== CACHE,
  );
  await Promise.all(old.map((name) => caches.delete(name)));
}

/** The page comes from the network for as long as that answers. */
export async function networkFirstNavigation(
  request: Request,
  place: Place,
  keepAlive: KeepAlive,
): Promise<Response> {
  const cache = await caches.open(CACHE);
  const index = indexUrl(place);
  let answer: Response;
  try {
    answer = await fetch(request.url, {
      cache: 'no-store',
      credentials: 'same-origin',
      redirect: 'follow',
    });
    // The browser must follow a redirect itself, or the address stays the old one.
    if (answer.redirected) answer = await fetch(request);
  } catch (error) {
    const shell = (await cache.match(index)) ?? (await cache.match(place.scope));
    if (shell) return shell;
    throw error;
  }
  const isShell = isShellDocument574(request.url, place) && installShellOk576(answer);
  if (isShell && isOwnAnswer(answer)) storeBehind(cache, index, answer, keepAlive);
  return answer;
}

/** Hashed files never change under the same name. */
export async function cacheFirst(request: Request, keepAlive: KeepAlive): Promise<Response> {
  const cache = await caches.open(CACHE);
  const stored = await cache.match(request);
  if (stored) return stored;
  const answer = await fetch(request);
  if (isOwnAnswer(answer)) storeBehind(cache, request, answer, keepAlive);
  return answer;
}

export async function staleWhileRevalidate(
  request: Request,
  keepAlive: KeepAlive,
): Promise<Response> {
  const cache = await caches.open(CACHE);
  const fresh = fetch(request).then((answer) => {
    if (isOwnAnswer(answer)) storeBehind(cache, request, answer, keepAlive);
    return answer;
  });
  const stored = await cache.match(request);
  if (!stored) return fresh;
  keepAlive(fresh.catch(() => {}));
  return stored;
}
