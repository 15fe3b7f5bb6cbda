/*
 * Checks `findQuietTop` alone, on pages drawn as strings, so no layout is needed.
 */
import { expect, it } from 'vitest';
import { findQuietTop, type Ground } from './quietPlace';

/** Each letter stands for 20 pixels: free, to read, or to press. */
const grounds = { _: 'free', r: 'read', p: 'pressed' } as const;
const read = (page: string): Ground[] =>
  [...page].flatMap((letter) => Array<Ground>(5).fill(grounds[letter as keyof typeof grounds]));

// In the first case the last free stretch runs from 160 to 200. It has 4 pixels to spare, half of
// which stay below the notice: 200 - 36 - 2 = 162.
it.each([
  ['below a text field, in the middle of little room', 'pprrrrpp__', 36, 162],
  ['near the lower edge of much room', 'pp____________', 36, 236],
  ['in the lowest room that is high enough', 'p___rr_pp_', 40, 32],
  ['over words, as high as possible, where nothing is free', 'prrrrpprr_', 40, 28],
  ['nowhere, where everything can be pressed', 'pprp_pprpp', 40, null],
])('stands %s', (_, page, height, top) => {
  expect(findQuietTop(read(page), height)).toBe(top);
});
