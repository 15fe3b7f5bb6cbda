/*
 * Checks at which height a notice is placed over a page drawn as a string, and that it gets no
 * place where controls leave too little room.
 */
import { expect, it } from 'vitest';
import { type CoveredContent, findNoticeTop } from './noticePosition';

/** Each letter stands for 20 pixels of free space, of text or of controls. */
const contentTypes = { _: 'free', r: 'read', p: 'pressed' } as const;
/**
 * Five entries for each letter of 20 pixels, so one entry stands for 4 pixels.
 */
const read = (page: string): CoveredContent[] =>
  [...page].flatMap((letter) =>
    Array<CoveredContent>(5).fill(contentTypes[letter as keyof typeof contentTypes]),
  );

// Columns: title, page, height of the notice and expected top, both in pixels.
it.each([
  ['below a text field, in the middle of little room', 'pprrrrpp__', 36, 162],
  ['near the lower edge of much room', 'pp____________', 36, 236],
  ['in the lowest room that is high enough', 'p___rr_pp_', 40, 32],
  ['over words, as high as possible, where nothing is free', 'prrrrpprr_', 40, 28],
  ['nowhere, where everything can be pressed', 'pprp_pprpp', 40, null],
])('places a notice %s', (_, page, height, top) => {
  expect(findNoticeTop(read(page), height)).toBe(top);
});
