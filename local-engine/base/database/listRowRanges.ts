import type { Database } from './database';

/** The numbers of the first and the last row, for `rowid BETWEEN ? AND ?`. */
export type RowRange = [first: number, last: number];

/**
 * Divides a table into ranges of up to `size` rows, for long work in steps. Imported messages have
 * negative numbers, with millions of free ones between two imports.
 */
export function* listRowRanges(db: Database, table: string, size: number): Generator<RowRange> {
  const sql = `SELECT MIN(row) AS first, MAX(row) AS last
    FROM (SELECT rowid AS row FROM "${table}" WHERE rowid >= ? ORDER BY rowid LIMIT ${size})`;
  for (let next = Number.MIN_SAFE_INTEGER; ; ) {
    const range = db.first<{ first: number | null; last: number | null }>(sql, next);
    if (range?.first == null || range.last === null) return;
    yield [range.first, range.last];
    next = range.last + 1;
  }
}
