import { beforeEach, expect, test, vi } from 'vitest';

const open = () => import('./pageEntries');

beforeEach(() => {
  vi.resetModules();
  localStorage.clear();
});

test('a frame hears what was entered before the page was loaded anew, and of other frames', async () => {
  (await open()).keepEntries('a', { '#bill': '84', '#tea': true }, 'left');
  vi.resetModules();
  const { followEntries, keepEntries } = await open();
  const heard = vi.fn();
  const stop = followEntries('a', 'right', heard);
  expect(heard).toHaveBeenCalledExactlyOnceWith({ '#bill': '84', '#tea': true });

  keepEntries('b', { '#bill': '1' }, 'left');
  keepEntries('a', { '#bill': '85' }, 'right');
  expect(heard).toHaveBeenCalledTimes(1);
  keepEntries('a', { '#bill': '86' }, 'left');
  expect(heard).toHaveBeenLastCalledWith({ '#bill': '86' });
  stop();
});

test('keeps no more than the device has room for, the pages used last', async () => {
  const { keepEntries, pageEntries, MOST_ENTRIES } = await open();
  const third = { '#text': 'x'.repeat(MOST_ENTRIES / 3 - 100) };
  for (const page of ['a', 'b', 'c', 'a', 'd']) keepEntries(page, third, 'left');
  expect(Object.keys(pageEntries.get())).toEqual(['c', 'a', 'd']);
});

test('the next person on this device meets none of it', async () => {
  const { keepEntries, pageEntries } = await open();
  const refuse = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new Error('full');
  });
  keepEntries('a', { '#bill': '84' }, 'left');
  expect(pageEntries.get()).toHaveProperty('a');
  refuse.mockRestore();
  window.dispatchEvent(new StorageEvent('storage'));
  expect(pageEntries.get()).toEqual({});
});
