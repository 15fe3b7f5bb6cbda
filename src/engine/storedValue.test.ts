// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest';
import { storedValue } from './storedValue';

const key = 'tolva-test-pins';
const openPins = () =>
  storedValue<string[]>({
    key,
    initial: [],
    // The text `null` is valid JSON, so it has to be turned into undefined to count as damaged.
    read: (text) => JSON.parse(text) ?? undefined,
    write: (ids) => (ids.length > 0 ? JSON.stringify(ids) : null),
    event: 'tolva:mascot-r18',
    readDetail: (detail) => (Array.isArray(detail) ? detail : undefined),
  });

/** Simulates the `storage` event that follows a write in another window. */
function simulateOtherWindow(text: string | null, changedKey: string | null = key): void {
  if (text === null) localStorage.clear();
  else localStorage.setItem(key, text);
  // Browsers send this event only to the other windows, so a write in the test's own window does
  // not cause it.
  window.dispatchEvent(new StorageEvent('storage', { key: changedKey }));
}

function refuse(): () => void {
  // The methods of localStorage live on the prototype, so the spy has to be placed there.
  const spy = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  return () => spy.mockRestore();
}

beforeEach(() => localStorage.clear());

it('keeps a value across page loads, and returns the default for a damaged one', () => {
  expect(openPins().set(['a'])).toBe(true);
  expect(localStorage.getItem(key)).toBe('["a"]');
  const pins = openPins();
  expect(pins.get()).toEqual(['a']);
  // The same array, not just an equal one: without subscribers the text is read each time, but
  // parsed only if it has changed.
  expect(pins.get()).toBe(pins.get());

  for (const damaged of ['["a"', 'null']) {
    localStorage.setItem(key, damaged);
    expect(pins.get()).toEqual([]);
  }
  pins.set([]);
  expect(localStorage.getItem(key)).toBeNull();
});

it('notifies subscribers of changes from this window, other windows and page events', () => {
  const pins = openPins();
  const seen: string[][] = [];
  const stop = pins.subscribe(() => seen.push(pins.get()));
  pins.set(['a']);
  simulateOtherWindow('["b"]');
  simulateOtherWindow('["not told"]', 'another key');
  // Writing directly sends no event. The plain event below has no list in `detail`, so the value
  // is read from the storage.
  localStorage.setItem(key, '["c"]');
  window.dispatchEvent(new Event('tolva:mascot-r18'));
  // Here the value comes from the event itself, while the storage still contains `["c"]`.
  window.dispatchEvent(new CustomEvent('tolva:mascot-r18', { detail: ['told'] }));
  // A null key means that the whole storage was cleared, which concerns this value too.
  simulateOtherWindow(null, null);
  expect(seen).toEqual([['a'], ['b'], ['c'], ['told'], []]);

  stop();
  simulateOtherWindow('["d"]');
  expect(seen).toHaveLength(5);
  expect(pins.get()).toEqual(['d']);
});

it('caches the stored value for all readers, while read() bypasses the cache', () => {
  const pins = openPins();
  // The cache is used only while someone is subscribed, because otherwise no listener would notice
  // changes.
  pins.subscribe(() => {});
  const getItem = vi.spyOn(Storage.prototype, 'getItem');
  for (let reader = 0; reader < 40; reader += 1) pins.get();
  expect(getItem).toHaveBeenCalledOnce();
  localStorage.setItem(key, '["unheard"]');
  expect(pins.read()).toEqual(['unheard']);
});

it('when a write is refused: set() keeps the new value in memory, save() drops it', () => {
  const pins = openPins();
  pins.set(['old']);
  const allow = refuse();
  expect(pins.save(['new'])).toBe(false);
  expect(pins.get()).toEqual(['old']);
  expect(pins.set(['new'])).toBe(false);
  // Has to come before `simulateOtherWindow`, which itself calls `setItem`.
  allow();

  const stop = pins.subscribe(() => {});
  // This event normally causes a new read, but the refused value stays, even for `read()`. Only a
  // `storage` event or a successful write ends that.
  window.dispatchEvent(new Event('tolva:mascot-r18'));
  expect([pins.get(), pins.read()]).toEqual([['new'], ['new']]);
  simulateOtherWindow('["newest"]');
  expect(pins.get()).toEqual(['newest']);
  stop();
});
