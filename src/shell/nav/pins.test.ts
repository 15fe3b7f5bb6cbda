// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest';
import { getPinnedBots, savePinnedBots, togglePin } from './pins';

/**
 * Must match the key in `pins.ts`, because the tests write to the storage directly.
 */
const key = 'tolva-r18-pinned-bots';

beforeEach(() => localStorage.clear());

it.each([
  ['nothing stored', null, null],
  ['invalid JSON', '[1', null],
  ['a record instead of a list', '{"0":"a"}', null],
  ['an empty list', '[]', []],
  ['a list with invalid entries', '["a",1,null,"b"]', ['a', 'b']],
  [
    'a list above the maximum length',
    '["a","b","c","d","e","f","g"]',
    ['a', 'b', 'c', 'd', 'e', 'f'],
  ],
])('reads stored pins: %s', (_case, stored, pins) => {
  if (stored !== null) localStorage.setItem(key, stored);
  expect(getPinnedBots()).toEqual(pins);
});

it('notifies about each change of the pins, even if the device cannot store it', () => {
  // Reads the pins while the event is being handled, so its results show what a listener can see
  // at that moment.
  const listener = vi.fn(() => getPinnedBots());
  window.addEventListener('tolva:mascot-r18', listener);
  savePinnedBots(['a']);
  const refuse = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  // The storage still holds `["a"]` after this call, yet the listener must already read both ids.
  savePinnedBots(['a', 'b']);
  refuse.mockRestore();
  expect(listener.mock.results.map(({ value }) => value)).toEqual([['a'], ['a', 'b']]);

  savePinnedBots(['c']);
  expect(getPinnedBots()).toEqual(['c']);
  expect(localStorage.getItem(key)).toBe('["c"]');
  window.removeEventListener('tolva:mascot-r18', listener);
});

it('removes the oldest pins when there are too many', () => {
  const pinned = ['a', 'b', 'c', 'd', 'e'].reduce<string[]>(
    (pins, id) => togglePin(pins, id, 4),
    [],
  );
  // With a limit of 4, adding 'e' makes five ids, and the oldest one, 'a', drops out.
  expect(pinned).toEqual(['b', 'c', 'd', 'e']);
  expect(togglePin(pinned, 'c', 4)).toEqual(['b', 'd', 'e']);
  // A lower limit can drop several pins at once: b, c, d, e and f shrink to the last three.
  expect(togglePin(pinned, 'f', 3)).toEqual(['d', 'e', 'f']);
});
