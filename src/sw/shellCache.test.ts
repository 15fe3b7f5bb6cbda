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
const stores = new Map<string, Map<string, Response>>();
let answers: Record<string, () => Response>;

const keyOf = (request: RequestInfo) => (typeof request === 'string' ? request : request.url);
const openStore = (name: string) => {
  const entries = stores.get(name) ?? new Map<string, Response>();
  stores.set(name, entries);
  return {
    match: async (request: RequestInfo) => entries.get(keyOf(request))?.clone(),
    put: async (request: RequestInfo, answer: Response) => entries.set(keyOf(request), answer),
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
  for (const [name, value] of Object.entries(marks)) {
    Object.defineProperty(response, name, { value });
  }
  const clone = response.clone.bind(response);
  response.clone = () => Object.defineProperties(clone(), Object.getOwnPropertyDescriptors(marks));
  return response;
}

beforeEach(() => {
  stores.clear();
  answers = {};
  work = [];
  vi.stubGlobal('caches', {
    open: async (name: string) => openStore(name),
    keys: async () => [...stores.keys()],
    delete: async (name: string) => stores.delete(name),
  });
  vi.stubGlobal('fetch', async (request: RequestInfo) => {
    const reply = answers[keyOf(request)];
    if (!reply) throw new TypeError('no network');
    return reply();
  });
});

it('caches the page and its files at installation, and skips missing ones', async () => {
  answers = {
    [index]: () => answer('<script src="/assets/app.js"></script>'),
    'https://tolva.example/': () => answer('sign in', { redirected: true }),
    'https://tolva.example/assets/app.js': () => answer('code', { type: 'text/javascript' }),
    'https://tolva.example/favicon.ico': () => answer('gone', { status: 404 }),
  };
  await precache(place);
  expect(stored()).toEqual([index, 'https://tolva.example/assets/app.js']);
});

it('loads a page from the network, and from the cache only when offline', async () => {
  answers[place.scope] = () => answer('new shell');
  const open = (path: string) =>
    networkFirstNavigation(new Request(new URL(path, place.scope)), place, keepAlive).then((r) =>
      r.text(),
    );
  expect(await open('/')).toBe('new shell');
  expect(await storedText(index)).toBe('new shell');

  answers['https://tolva.example/pair'] = () => answer('pairing');
  answers[place.scope] = () => answer('broken', { status: 500 });
  expect(await open('/pair')).toBe('pairing');
  expect(await open('/')).toBe('broken');
  expect(await storedText(index)).toBe('new shell');

  answers = {};
  expect(await open('/bots/scout')).toBe('new shell');
  stores.clear();
  await expect(open('/')).rejects.toThrow('no network');
});

it('loads a hashed file only once, and refreshes other files in the background', async () => {
  const file = new Request('https://tolva.example/assets/app.js');
  answers[file.url] = () => answer('one');
  expect(await (await cacheFirst(file, keepAlive)).text()).toBe('one');
  answers[file.url] = () => answer('two');
  expect(await (await cacheFirst(file, keepAlive)).text()).toBe('one');

  const shown = await staleWhileRevalidate(file, keepAlive);
  expect(await shown.text()).toBe('one');
  await Promise.all(work);
  expect(await storedText(file.url)).toBe('two');
});

it('returns a file even if the disk is full', async () => {
  vi.stubGlobal('caches', {
    open: async () => ({
      match: async () => undefined,
      put: () => Promise.reject(new DOMException('No space left', 'QuotaExceededError')),
    }),
  });
  const file = new Request('https://tolva.example/assets/app.js');
  answers[file.url] = () => answer('one');
  expect(await (await cacheFirst(file, keepAlive)).text()).toBe('one');
  await Promise.all(work);
});

it('caches the remaining app files, and continues at the next visit after a failure', async () => {
  const at = (path: string) => `https://tolva.example/${path}`;
  answers = {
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
  for (const name of ['tolva-static-old', 'tolva-x', 'other', CACHE]) openStore(name);
  await deleteOldCaches();
  expect([...stores.keys()]).toEqual(['other', CACHE]);
});
