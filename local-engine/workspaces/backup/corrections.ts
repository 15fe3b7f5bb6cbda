import type { Database } from '../../base/database/database';

/** What the check of a backup had to correct in a table. */
export interface Correction {
  table: string;
  count: number;
  /** The names of the first corrected entries, if entries of this kind have one. */
  names: string[];
}

const MAX_NAMES = 20;

const nameSql: Record<string, string> = {
  bots: "record ->> '$.name'",
  threads: 'title',
  routines: 'name',
  files: 'name',
};

/** Remembers the rows that were corrected, so that the preview can name them. */
export class Corrections {
  private readonly rows = new Map<string, Set<number>>();

  add(table: string, rowId: number): void {
    const rows = this.rows.get(table) ?? new Set();
    this.rows.set(table, rows.add(rowId));
  }

  list(table: string): number[] {
    return [...(this.rows.get(table) ?? [])];
  }

  describe(copy: Database): Correction[] {
    return [...this.rows].map(([table, rows]) => {
      const some = nameSql[table] ? [...rows].slice(0, MAX_NAMES) : [];
      const names = some.flatMap((rowId) =>
        copy.all<{ name: string }>(
          `SELECT ${nameSql[table]} AS name FROM "${table}" WHERE rowid = ?`,
          rowId,
        ),
      );
      return { table, count: rows.size, names: names.map(({ name }) => name) };
    });
  }
}
