import type { FeedRow } from '../message/feedRows';

/** The rendered rows of a thread. `end` is exclusive. */
export interface RowRange {
  start: number;
  end: number;
}

/** Enough rows to fill a usual screen. More rows follow after the first paint. */
const initialRows = 8;
const MIN_ROW_HEIGHT = 100;
const jumpRows = 30;
const targetRows = 60;
const rowStep = 20;
const maxRows = 160;
/** How many rows before the target are rendered after a jump, for context. */
const rowsAbove = 10;

/** Returns the range of the newest rows. Tall screens get more rows. */
export const newestRows = (count: number, height = 0): RowRange => ({
  start: Math.max(0, count - Math.max(initialRows, Math.ceil(height / MIN_ROW_HEIGHT))),
  end: count,
});

export function rowsAround(index: number, count: number): RowRange {
  const start = Math.max(0, Math.min(index - rowsAbove, count - jumpRows));
  return { start, end: Math.min(count, start + jumpRows) };
}

export const isShort = ({ start, end }: RowRange): boolean => end - start < targetRows;
export const isTooLong = ({ start, end }: RowRange): boolean => end - start > maxRows;

/**
 * Adds rows at one end of the range and, if allowed, removes rows beyond the limit at the other
 * end.
 */
export function withEarlierRows({ start, end }: RowRange, canTrim: boolean): RowRange {
  const first = Math.max(0, start - rowStep);
  return { start: first, end: canTrim ? Math.min(end, first + maxRows) : end };
}

export function withLaterRows(range: RowRange, count: number, canTrim: boolean): RowRange {
  const end = Math.min(count, range.end + rowStep);
  return { start: canTrim ? Math.max(range.start, end - maxRows) : range.start, end };
}

/**
 * A range that keeps its first and last row while rows are added before or after them. If `last`
 * is null, the range always reaches to the end of the thread.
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
  // The first row may no longer exist, for example after switching to another version of a
  // question or hiding the tool steps.
  const start = found >= 0 ? found : Math.min(range.start, newestRows(count).start);
  if (last === null) return { start, end: count };
  const end = rows.findIndex(({ key }) => key === last) + 1;
  return { start, end: end > start ? end : Math.min(count, start + range.end - range.start) };
}
