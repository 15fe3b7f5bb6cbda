/*
 * Tests both limits of the cache, the number of entries and their total size, and that reading an
 * entry protects it from removal.
 */
import { expect, it } from 'vitest';
import { createTokenCache } from './codeTokenCache';

it('removes the least recently used code from the cache', () => {
  const cache = createTokenCache();
  const entry = (size: number) => ({ tokens: null, size });
  for (let key = 0; key < 200; key++) cache.set(`${key}`, entry(1));
  cache.get('0');
  cache.set('new', entry(1));
  expect(['0', '1', 'new'].map(cache.has)).toEqual([true, false, true]);

  const limit = 4 * 1024 * 1024;
  // One character over the limit: the entry is refused and nothing is removed for it.
  cache.set('too large', entry(limit + 1));
  expect(cache.has('too large')).toBe(false);
  cache.set('large', entry(limit));
  expect(['0', 'new', 'large'].map(cache.has)).toEqual([false, false, true]);
});
