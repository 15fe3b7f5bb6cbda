/*
 * Checks which lines `diffRows` reports as added, removed or unchanged, and how it shortens long
 * unchanged parts. Rows are formatted as one short string, so each case can state its complete
 * result.
 */
import { expect, test, vi } from 'vitest';
import { diffRows } from './diffRows';

/**
 * The keys of `changes` are line numbers that start at 1, like those in the rows.
 */
const lines = (count: number, changes: Record<number, string> = {}) =>
  Array.from({ length: count }, (_, at) => changes[at + 1] ?? `line ${at + 1}`).join('\n');

/** Formats each row as its sign and line numbers, and each gap as its length. */
const formatRows = (oldText: string, newText: string) =>
  diffRows(oldText, newText)
    .rows.map((row) =>
      row.kind === 'gap' ? `…${row.hidden}` : `${row.kind} ${row.oldNo ?? ''}/${row.newNo ?? ''}`,
    )
    .join(' ');

test.each([
  [
    'a change in the middle',
    lines(30),
    lines(30, { 10: 'new' }),
    '…6 same 7/7 same 8/8 same 9/9 del 10/ add /10 same 11/11 same 12/12 same 13/13 …17',
  ],
  [
    'a change at the start',
    lines(9),
    lines(9, { 1: 'new' }),
    'del 1/ add /1 same 2/2 same 3/3 same 4/4 …5',
  ],
  ['only a line break added at the end', 'a\nb', 'a\nb\n', 'same 1/1 del 2/ add /2'],
  ['no change if only the type of line breaks differs', 'a\r\nb', 'a\nb', '…2'],
  ['an added empty line', 'a\nb', 'a\n\nb', 'same 1/1 add /2 same 2/3'],
])('shows the changed lines of two versions: %s', (_, oldText, newText, expected) => {
  expect(formatRows(oldText, newText)).toBe(expected);
});

test('shows everything as changed when the comparison takes too long', () => {
  const [before, after] = ['a\nb\nc', 'x\nb\ny'];
  expect(diffRows(before, after)).toMatchObject({ added: 2, removed: 2 });
  // Each reading of the clock is 500 ms later than the last, which exceeds the limit of 400 ms.
  // The fallback then counts the common line `b` as removed and added too.
  let now = 0;
  vi.spyOn(Date, 'now').mockImplementation(() => {
    now += 500;
    return now;
  });
  expect(diffRows(before, after)).toMatchObject({ added: 3, removed: 3 });
  vi.restoreAllMocks();
});
