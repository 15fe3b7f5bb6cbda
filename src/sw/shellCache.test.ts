/*
 * Runs the caching functions against in-memory fakes of the caches and fetch globals. The tests
 * steer them through shared state: stores holds the caches by name, answers maps an address to its
 * reply, and isDiskFull makes writes fail. Background work handed to keepAlive collects in work,
 * which a test awaits before it relies on the result. All of this state is reset before each test.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import {
  CACHE,
  cacheFirst,
  cacheShellFiles,
  deleteOldCaches,
  networkFirstNavigation,
  precache,
  staleWhileRevalidate,
} from './shellCache';

const place = { scope: 'https://tolva.example/' };
const index = 'https://tolva.example/index.html';
/**
 * A Map keeps the order of insertion. The order in which a test opens caches therefore decides
 * which of them count as older.
 */
const stores = new Map<string, Map<string, Response>>();
/**
 * An address without an entry behaves like a lost connection. The entries are functions because
 * the body of a response can be read only once, so each fetch needs a new one.
 */
let answers: Record<string, () => Response>;
let isDiskFull: boolean;

const keyOf = (request: RequestInfo) => (typeof request === 'string' ? request : request.url);
const openStore = (name: string) => {
  // Opening a known name returns the same entries and keeps its place in the order.
  const entries = stores.get(name) ?? new Map<string, Response>();
  stores.set(name, entries);
  return {
    // Without the clone, the first reader would use up the body of the stored response.
    match: async (request: RequestInfo) => entries.get(keyOf(request))?.clone(),
    put: async (request: RequestInfo, answer: Response) => {
      if (isDiskFull) throw new DOMException('No space left', 'QuotaExceededError');
      entries.set(keyOf(request), answer);
    },
  };
};
let work: Promise<unknown>[];
const keepAlive = (more: Promise<unknown>) => work.push(more);
const stored = () => [...(stores.get(CACHE)?.keys() ?? [])];
const storedText = async (url: string) => stores.get(CACHE)?.get(url)?.clone().text();

function answer(
  body: string,
  change: { type?: string; status?: number; redirected?: boolean } = {},
) {
  const response = new Response(body, {
    status: change.status ?? 200,
    headers: { 'content-type': change.type ?? 'text/html; charset=utf-8' },
  });
  // Sets properties that a response only has if a browser has loaded it.
  const marks = { type: 'basic', redirected: change.redirected ?? false };
  // A constructed response has the type "default", but the worker stores many files only if the
  // type is "basic".
  for (const [name, value] of Object.entries(marks)) {
    Object.defineProperty(response, name, { value });
  }
  const clone = response.clone.bind(response);
  // The native clone does not copy these own properties, so they are set again on the copy.
  // Otherwise a cloned page would no longer count as one of the same origin.
  response.clone = () => Object.defineProperties(clone(), Object.getOwnPropertyDescriptors(marks));
  return response;
}

beforeEach(() => {
  stores.clear();
  answers = {};
  isDiskFull = false;
  work = [];
  vi.stubGlobal('caches', {
    // Searches the caches in the order of their creation, and the first hit wins.
    match: async (request: RequestInfo) =>
      [...stores.values()]
        .map((entries) => entries.get(keyOf(request)))
        .find(Boolean)
        ?.clone(),
    open: async (name: string) => openStore(name),
    keys: async () => [...stores.keys()],
    delete: async (name: string) => stores.delete(name),
  });
  vi.stubGlobal('fetch', async (request: RequestInfo) => {
    const reply = answers[keyOf(request)];
    // A real fetch also rejects with a TypeError when the network fails.
    if (!reply) throw new TypeError('no network');
    return reply();
  });
});

it('caches the page and its files at installation, and skips missing ones', async () => {
  // Without a network, the first installation succeeds too.
  await precache(place);
  expect(stored()).toEqual([]);
  answers = {
    // Only this address delivers a usable page. The root is redirected and the favicon is missing,
    // so neither is stored, and neither makes the installation fail.
    [index]: () => answer('<script src="/assets/app.js"></script>'),
    'https://tolva.example/': () => answer('sign in', { redirected: true }),
    'https://tolva.example/assets/app.js': () => answer('code', { type: 'text/javascript' }),
    'https://tolva.example/favicon.ico': () => answer('gone', { status: 404 }),
  };
  await precache(place);
  // The order matters: the script is stored before the page that needs it.
  expect(stored()).toEqual(['https://tolva.example/assets/app.js', index]);
});

async function open(path: string): Promise<string> {
  const request = new Request(new URL(path, place.scope));
  const text = await (await networkFirstNavigation(request, place, keepAlive)).text();
  // Storing the page and deleting old caches happen after the response is returned, so a test must
  // wait for them here.
  await Promise.all(work);
  return text;
}

it.each([
  ['the connection breaks', false],
  ['the disk is full', true],
])('starts offline with the old release if %s during an update', async (_, isFull) => {
  const oldFile = new Request('https://tolva.example/assets/old.js');
  const newFile = 'https://tolva.example/assets/new.js';
  const newPage = '<script src="/assets/new.js"></script>';
  // Opened before the cache of the current release, and therefore treated as older.
  const old = openStore('tolva-static-old');
  await old.put(index, answer('old page'));
  await old.put(oldFile, answer('old code'));

  // This set lacks the new script, as if the connection broke right after the page arrived. The
  // full set below is used for the case in which only the disk fails.
  const page = { [index]: () => answer(newPage), [place.scope]: () => answer(newPage) };
  const all = { ...page, [newFile]: () => answer('new code') };
  answers = isFull ? all : page;
  isDiskFull = isFull;
  // The earlier worker stays.
  await expect(precache(place)).rejects.toThrow('could not be stored');
  // Opening the page online meets the same trouble.
  expect(await open('/')).toBe(newPage);
  // Offline, the current cache has no page yet, so the search falls back to the old cache.
  answers = {};
  expect(await open('/')).toBe('old page');
  expect(await (await cacheFirst(oldFile, keepAlive)).text()).toBe('old code');

  // With the trouble gone, the next visit stores the complete release, and only then is the old
  // cache deleted.
  answers = all;
  isDiskFull = false;
  await open('/');
  answers = {};
  expect(await open('/')).toBe(newPage);
  expect([...stores.keys()]).toEqual([CACHE]);
  expect(stored()).toContain(newFile);
});

it('loads a page from the network, and from the cache only when offline', async () => {
  answers[place.scope] = () => answer('new shell');
  expect(await open('/')).toBe('new shell');
  expect(await storedText(index)).toBe('new shell');

  answers['https://tolva.example/pair'] = () => answer('pairing');
  // An error page from the server is shown as it is, but must not replace the stored page.
  answers[place.scope] = () => answer('broken', { status: 500 });
  expect(await open('/pair')).toBe('pairing');
  expect(await open('/')).toBe('broken');
  expect(await storedText(index)).toBe('new shell');

  answers = {};
  // Any address gets the stored main page when offline, even one that was never visited.
  expect(await open('/bots/scout')).toBe('new shell');
  // With nothing stored, the error of the network reaches the caller.
  stores.clear();
  await expect(open('/')).rejects.toThrow('no network');
});

it('loads a hashed file only once, and refreshes other files in the background', async () => {
  const file = new Request('https://tolva.example/assets/app.js');
  answers[file.url] = () => answer('one');
  expect(await (await cacheFirst(file, keepAlive)).text()).toBe('one');
  // The changed reply shows where the text comes from: "one" again means that the cache answered.
  answers[file.url] = () => answer('two');
  expect(await (await cacheFirst(file, keepAlive)).text()).toBe('one');

  // The caller gets the old copy, while the new one is stored for the next request.
  const shown = await staleWhileRevalidate(file, keepAlive);
  expect(await shown.text()).toBe('one');
  await Promise.all(work);
  expect(await storedText(file.url)).toBe('two');
});

it('returns a file even if the disk is full', async () => {
  isDiskFull = true;
  const file = new Request('https://tolva.example/assets/app.js');
  answers[file.url] = () => answer('one');
  expect(await (await cacheFirst(file, keepAlive)).text()).toBe('one');
  // Fails if the error of the full disk was not caught in the background.
  await Promise.all(work);
});

it('caches the remaining app files, and continues at the next visit after a failure', async () => {
  const at = (path: string) => `https://tolva.example/${path}`;
  answers = {
    // The list names two files, but the second has no reply yet. Its fetch fails and ends the
    // first run after a.js; the next run skips that file and adds b.js.
    [at('shell-files.json')]: () => answer('["assets/a.js","assets/b.js"]'),
    [at('assets/a.js')]: () => answer('a'),
  };
  await cacheShellFiles(place);
  expect(stored()).toEqual([at('assets/a.js')]);
  answers[at('assets/b.js')] = () => answer('b');
  await cacheShellFiles(place);
  expect(stored()).toEqual([at('assets/a.js'), at('assets/b.js')]);
});

it('deletes the caches of older releases and no others', async () => {
  // Two caches with the right prefix come before the current one and are deleted. "other" lacks
  // the prefix, and the last one comes later.
  for (const name of ['tolva-static-old', 'tolva-x', 'other', CACHE, 'tolva-static-newer'])
    openStore(name);
  // Without a stored page, the function would return early and delete nothing.
  await openStore(CACHE).put(index, answer('page'));
  await deleteOldCaches(place);
  expect([...stores.keys()]).toEqual(['other', CACHE, 'tolva-static-newer']);
});
