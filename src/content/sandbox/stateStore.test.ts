// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import {
  accountStateKey,
  canvasStateKey,
  canvasStateOp,
  isTrustedStateKey,
  type StateOperation,
} from './stateStore';

const ask = (op: StateOperation, key: string | null = null, value: string | null = null) =>
  canvasStateOp('anon:t:x', { op, key, value });
/**
 * Also the result of `get` for a missing key.
 */
const done = { ok: true, value: null };

// The tests share one state key, so entries would otherwise leak into the next test.
beforeEach(() => localStorage.clear());

test('stores, lists and clears values under the key of the app', () => {
  expect(ask('keys')).toEqual({ ok: true, value: [] });
  expect(ask('set', 'b', 'false')).toEqual(done);
  // Assigning this name to a plain object would set its prototype and lose the entry. The store
  // avoids that with a map.
  expect(ask('set', '__proto__', '"text"')).toEqual(done);
  expect(ask('get', 'b')).toEqual({ ok: true, value: false });
  expect(ask('get', '__proto__')).toEqual({ ok: true, value: 'text' });
  expect(ask('keys')).toEqual({ ok: true, value: ['b', '__proto__'] });
  expect(canvasStateOp('anon:t:y', { op: 'keys', key: null, value: null }).ok).toBe(true);
  // Values stay JSON text inside the stored object, hence the quotes around false.
  expect(localStorage.getItem('tolva.canvas.state.seq78.anon:t:x')).toContain('"b":"false"');
  // A null value removes the key.
  expect(ask('set', 'b')).toEqual(done);
  expect(ask('get', 'b')).toEqual(done);
  expect(ask('set')).toEqual({ ok: false, error: 'bad-key' });
  expect(ask('clear')).toEqual(done);
  expect(ask('keys')).toEqual({ ok: true, value: [] });
});

test('rejects values over the quota and keeps the stored ones', () => {
  // The stored text has 262,012 bytes with `a` alone and would have 262,223 with `b`, so the limit
  // lies between them.
  ask('set', 'a', `"${'x'.repeat(262_000)}"`);
  expect(ask('set', 'b', `"${'x'.repeat(200)}"`)).toEqual({ ok: false, error: 'quota' });
  expect(ask('keys')).toEqual({ ok: true, value: ['a'] });
  // The store has already remembered that storage is available, so failing writes do not make it
  // switch to memory.
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new Error('full');
  });
  expect(ask('set', 'a', '1')).toEqual({ ok: false, error: 'quota' });
  expect(ask('clear')).toEqual({ ok: false, error: 'storage' });
  // Each operation loads the values anew, so the failed changes leave no trace.
  expect(ask('keys')).toEqual({ ok: true, value: ['a'] });
});

test('reads a damaged entry as empty', () => {
  // An array is valid JSON but not a usable set of values.
  localStorage.setItem('tolva.canvas.state.seq78.anon:t:x', '[1]');
  expect(ask('keys')).toEqual({ ok: true, value: [] });
  // Here the entry is intact, but the value `{` is not JSON and reads as null.
  localStorage.setItem('tolva.canvas.state.seq78.anon:t:x', '{"a":"{"}');
  expect(ask('get', 'a')).toEqual(done);
});

test('keeps state in memory when localStorage is blocked', async () => {
  // Availability is remembered per module, so only a fresh import checks the blocked storage.
  vi.resetModules();
  vi.spyOn(window, 'localStorage', 'get').mockImplementation(() => {
    throw new Error('blocked');
  });
  const store = await import('./stateStore');
  store.canvasStateOp('k', { op: 'set', key: 'a', value: '1' });
  expect(store.canvasStateOp('k', { op: 'get', key: 'a', value: null })).toEqual({
    ok: true,
    value: 1,
  });
  expect(store.canvasStateOp('other', { op: 'get', key: 'a', value: null })).toEqual(done);
});

test('builds state keys and recognizes trusted ones', () => {
  expect(isTrustedStateKey(`app:${'a'.repeat(80)}`)).toBe(true);
  for (const key of [`app:${'a'.repeat(81)}`, 't:', 't:A', 'x:a', 'app:a/b', null]) {
    expect(isTrustedStateKey(key)).toBe(false);
  }
  expect(canvasStateKey('thread', 'html', 'html-1', 'app:trip')).toBe('app:trip');
  // The space makes the key invalid, so a hash is used instead.
  const derived = canvasStateKey('thread', 'html', 'html-1', 'app:a b');
  expect(derived).toMatch(/^t:[a-z0-9]+$/);
  expect(canvasStateKey('other', 'html', 'html-1')).not.toBe(derived);
  expect(accountStateKey(' a@b.c ', 't:1')).toBe('a_b.c:t:1');
  expect(accountStateKey(null, 't:1')).toBe('anon:t:1');
});
