/*
 * Checks where findNoticeTop puts a notice, with pages written as strings that are read from top
 * to bottom.
 */
import { expect, it } from 'vitest';
import { type CoveredContent, findNoticeTop } from './toastPosition';

/** Each letter stands for 20 pixels of free space, of text or of controls. */
const contentTypes = { _: 'free', r: 'read', p: 'pressed' } as const;
const read = (page: string): CoveredContent[] =>
  [...page].flatMap((letter) =>
    Array<CoveredContent>(5).fill(contentTypes[letter as keyof typeof contentTypes]),
  );

// In the first case the free area runs from 160 to 200 and leaves 4 px to spare. Half of that is
// less than the usual margin of 8, so the top is 200 - 36 - 2 = 162.
it.each([
  ['in the middle of a small free area at the bottom', 'pprrrrpp__', 36, 162],
  ['near the lower edge of a large free area', 'pp____________', 36, 236],
  ['in the lowest free area that is high enough', 'p___rr_pp_', 40, 32],
  ['over text, as high as possible, if no area is free', 'prrrrpprr_', 40, 28],
  ['nowhere if it would cover a control', 'pprp_pprpp', 40, null],
])('places a notice %s', (_, page, height, top) => {
  expect(findNoticeTop(read(page), height)).toBe(top);
});
