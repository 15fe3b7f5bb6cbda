/*
 * Checks the row range arithmetic with plain numbers and keys, without a DOM. Ranges are computed
 * for opening, jumping and paging, then held by row key and found again in a changed list.
 */
import { expect, it } from 'vitest';
import type { FeedRow } from '../message/feedRows';
import {
  findHeldRows,
  holdRows,
  newestRows,
  rowsAround,
  withEarlierRows,
  withLaterRows,
} from './rowRange';

const makeRows = (from: number, to: number): FeedRow[] =>
  Array.from({ length: to - from }, (_, at) => ({
    key: `r${from + at}`,
    as: 'message',
    isContinued: false,
  }));

it('opens a thread at its newest rows', () => {
  expect(newestRows(5)).toEqual({ start: 0, end: 5 });
  // Without a height, 8 rows are shown. A height of 1400 needs 14 rows of at least 100 pixels.
  expect(newestRows(5000)).toEqual({ start: 4992, end: 5000 });
  expect(newestRows(5000, 1400)).toEqual({ start: 4986, end: 5000 });
});

// A jump shows 30 rows, 10 of them before the target. Near the end the start is limited to 5000 -
// 30 = 4970, so the range stays full.
it.each([
  [0, 5000, { start: 0, end: 30 }],
  [2500, 5000, { start: 2490, end: 2520 }],
  [4999, 5000, { start: 4970, end: 5000 }],
  [3, 20, { start: 0, end: 20 }],
])('shows the rows around row %i of %i', (index, count, range) => {
  expect(rowsAround(index, count)).toEqual(range);
});

it('extends the range up or down and trims its other end at the limit', () => {
  let range = newestRows(5000);
  for (let page = 0; page < 20; page += 1) range = withEarlierRows(range, true);
  // 20 pages of 20 rows move the start from 4992 to 4592, and the end is trimmed to 4592 + 160.
  expect(range).toEqual({ start: 4592, end: 4752 });
  expect(withEarlierRows({ start: 10, end: 70 }, true)).toEqual({ start: 0, end: 70 });
  for (let page = 0; page < 20; page += 1) range = withLaterRows(range, 5000, true);
  expect(range).toEqual({ start: 4840, end: 5000 });
  // The range is not trimmed while the reader has selected text or edits a message.
  expect(withEarlierRows({ start: 4840, end: 5000 }, false)).toEqual({ start: 4820, end: 5000 });
});

it('keeps the same rows when the thread grows around them', () => {
  const rows = makeRows(100, 300);
  const middle = holdRows('t', rows, { start: 20, end: 80 });
  expect(findHeldRows(middle, makeRows(0, 310))).toEqual({ start: 120, end: 180 });

  // This range reaches the last row, so no last key is held and the 10 newer rows are included.
  const newest = holdRows('t', rows, { start: 170, end: 200 });
  expect(findHeldRows(newest, makeRows(0, 310))).toEqual({ start: 270, end: 310 });
});

it('stays in place when the first or last row of the range is removed', () => {
  const rows = makeRows(0, 200);
  const held = holdRows('t', rows, { start: 20, end: 80 });
  const without = (...keys: string[]) => rows.filter(({ key }) => !keys.includes(key));
  // With `r20` gone, the old start index is used. With `r79` gone, the old length of 60 rows sets
  // the end.
  expect(findHeldRows(held, without('r20'))).toEqual({ start: 20, end: 79 });
  expect(findHeldRows(held, without('r79'))).toEqual({ start: 20, end: 80 });
});
