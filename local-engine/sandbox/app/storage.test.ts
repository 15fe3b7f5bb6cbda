import { expect, test } from 'vitest';
import { createStorage, installStorage } from './storage';

const open = (values: Record<string, string> = {}) => {
  const changes: string[] = [];
  const kept = new Map(Object.entries(values));
  // Records the whole content at each change, so the length of `changes` counts the notifications.
  const storage = createStorage(kept, () => changes.push(JSON.stringify([...kept])));
  return { storage, changes };
};

test('behaves like the `localStorage` of a browser', () => {
  const { storage, changes } = open({ todos: '[]' });
  expect([storage.todos, storage.getItem('todos'), storage.length]).toEqual(['[]', '[]', 1]);
  // A missing entry is undefined as a property but null from `getItem`. Index 1 lies past the only
  // key.
  expect([storage.none, storage.getItem('none'), storage.key(1)]).toEqual([undefined, null, null]);
  storage.setItem('count', 5 as unknown as string);
  storage.theme = 'dark';
  expect([storage.getItem('count'), storage.key(2), 'theme' in storage]).toEqual([
    '5',
    'theme',
    true,
  ]);
  expect(Object.keys(storage)).toEqual(['todos', 'count', 'theme']);
  expect(JSON.stringify(storage)).toBe('{"todos":"[]","count":"5","theme":"dark"}');
  delete storage.theme;
  storage.removeItem('count');
  storage.removeItem('none');
  expect({ ...storage }).toEqual({ todos: '[]' });
  storage.clear();
  // The five changes are two writes, two removals and `clear`. Removing the missing `none` adds
  // none.
  expect([storage.length, changes.length, changes.at(-1)]).toEqual([0, 5, '[]']);
});

test('rejects values over the storage limit and keeps the old value', () => {
  const { storage, changes } = open({ a: '1' });
  const refused = expect.objectContaining({ name: 'QuotaExceededError' });
  // Both texts exceed the limit. Quotation marks are escaped in the stored text, so fewer of them
  // fit.
  for (const text of ['x'.repeat(263_000), '"'.repeat(66_000)]) {
    // The size is taken after stringifying twice, which turns one quotation mark into four bytes:
    // 66,000 of them need 264,000.
    expect(() => storage.setItem('a', text)).toThrow(refused);
  }
  // A refused write changes neither the value nor the record of changes.
  expect([storage.a, changes]).toEqual(['1', []]);
  storage.setItem('a', 'x'.repeat(200_000));
  expect(changes).toHaveLength(1);
});

test('saves the `localStorage` changes of a script at once, and no `sessionStorage`', async () => {
  const kept: unknown[] = [];
  const page = {} as Window;
  const state = new Map<string, unknown>([['localStorage', { a: '1' }]]);
  const memory = { state, session: new Map(), isReload: false, persist: () => {} };
  installStorage(page, memory, (stored) => kept.push(stored));
  page.sessionStorage.setItem('tab', '1');
  page.localStorage.setItem('b', '2');
  page.localStorage.removeItem('a');
  // The save was queued as a microtask by the first `localStorage` change, so it runs before the
  // test continues.
  await Promise.resolve();
  // One save holds the result of both changes, and `tab` is not in it.
  expect(kept).toEqual([{ b: '2' }]);
});
