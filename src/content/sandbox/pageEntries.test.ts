/*
 * Tests how the entries of a page travel between frames, through storage and past a reload. Every
 * test imports the module anew, so between two imports only localStorage carries anything over.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { MOST_LETTERS } from './pageTexts';

const open = () => import('./pageEntries');

beforeEach(() => {
  vi.resetModules();
  localStorage.clear();
});

test('a frame hears what was entered before the page was loaded anew, and of other frames', async () => {
  (await open()).joinFrames('a', () => {}).keep({ '#bill': '84', '#tea': true });
  vi.resetModules();
  const { joinFrames } = await open();
  const heard = vi.fn();
  const frame = joinFrames('a', heard);
  expect(heard).toHaveBeenCalledExactlyOnceWith({ '#bill': '84', '#tea': true });

  joinFrames('b', () => {}).keep({ '#bill': '1' });
  frame.keep({ '#bill': '85' });
  // The entry of page b leaves the text of page a as it was, and a frame notes its own text as
  // held before storing it, so neither calls its listener.
  expect(heard).toHaveBeenCalledTimes(1);
  joinFrames('a', () => {}).keep({ '#bill': '86' });
  expect(heard).toHaveBeenLastCalledWith({ '#bill': '86' });

  frame.keep({ '#bill': '87' });
  // Another window.
  localStorage.setItem('tolva.canvas.entries', JSON.stringify({ a: '{"#bill":"88"}' }));
  // Writing to localStorage fires no event in the window that wrote, so the test sends it by hand.
  window.dispatchEvent(new StorageEvent('storage', { key: 'tolva.canvas.entries' }));
  expect(heard).toHaveBeenLastCalledWith({ '#bill': '88' });
  frame.leave();
});

test('keeps no more than the device has room for, the pages used last', async () => {
  const { joinFrames, pageEntries } = await open();
  // Each page takes 87,281 letters plus 12 of JSON, so three fit into 262,144 and a fourth does
  // not. Keeping a again moves it behind c, which leaves b to go when d arrives.
  const third = { '#text': 'x'.repeat(MOST_LETTERS / 3 - 100) };
  for (const page of ['a', 'b', 'c', 'a', 'd']) joinFrames(page, () => {}).keep(third);
  expect(Object.keys(pageEntries.get())).toEqual(['c', 'a', 'd']);
});

test('the next person on this device meets none of it', async () => {
  const { joinFrames, pageEntries } = await open();
  // With writing refused, the entry lives in memory alone, and the later event must clear that
  // too.
  const refuse = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new Error('full');
  });
  joinFrames('a', () => {}).keep({ '#bill': '84' });
  expect(pageEntries.get()).toHaveProperty('a');
  refuse.mockRestore();
  window.dispatchEvent(new StorageEvent('storage'));
  expect(pageEntries.get()).toEqual({});
});
