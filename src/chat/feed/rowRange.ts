import type { FeedRow } from '../message/feedRows';

/** Which rows of the thread stand in the page; `end` is the first one after them. */
export interface RowRange {
  start: number;
  end: number;
}

/** A screen is filled by them. The others follow while it is already read. */
const openingRows = 8;
const rowHeight = 100;
const firstRows = 30;
const usualRows = 60;
const step = 20;
const mostRows = 160;
/** Rows above the one that is shown, so that it can be read in its place. */
const lead = 10;

/** A high screen takes more of them. */
export const newestRows = (count: number, height = 0): RowRange => ({
  start: Math.max(0, count - Math.max(openingRows, Math.ceil(height / rowHeight))),
  end: count,
});

export function rowsAround(index: number, count: number): RowRange {
  const start = Math.max(0, Math.min(index - lead, count - firstRows));
  return { start, end: Math.min(count, start + firstRows) };
}

export const isShort = ({ start, end }: RowRange): boolean => end - start < usualRows;
export const isTooLong = ({ start, end }: RowRange): boolean => end - start > mostRows;

/** Adds rows at one end, and takes away at the other what has become too much. */
export function withEarlierRows({ start, end }: RowRange, mayCut: boolean): RowRange {
  const first = Math.max(0, start - step);
  return { start: first, end: mayCut ? Math.min(end, first + mostRows) : end };
}

export function withLaterRows(range: RowRange, count: number, mayCut: boolean): RowRange {
  const end = Math.min(count, range.end + step);
  return { start: mayCut ? Math.max(range.start, end - mostRows) : range.start, end };
}

/**
 * A range that stays with its rows while others come and go around them. Without a last row it
 * reaches to the end of the thread, also when that grows.
 */
export interface HeldRows {
  threadId: string;
  first: string | undefined;
  last: string | null;
  range: RowRange;
}

export function holdRows(threadId: string, rows: FeedRow[], range: RowRange): HeldRows {
  const last = range.end < rows.length ? rows[range.end - 1]?.key : undefined;
  return { threadId, first: rows[range.start]?.key, last: last ?? null, range };
}

export function findHeldRows({ first, last, range }: HeldRows, rows: FeedRow[]): RowRange {
  const count = rows.length;
  const found = rows.findIndex(({ key }) => key === first);
  // The row itself may be gone: another version of a question, steps that are hidden now.
  const start = found >= 0 ? found : Math.min(range.start, newestRows(count).start);
  if (last === null) return { start, end: count };
  const end = rows.findIndex(({ key }) => key === last) + 1;
  return { start, end: end > start ? end : Math.min(count, start + range.end - range.start) };
}
