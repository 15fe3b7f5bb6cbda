import type { Database } from './database';
import { textColumns } from './mendTexts';

/** Far more than anything has that people or programs write. */
const LEVELS = 500;

const withLevels = (value: unknown, left: number): unknown => {
  if (typeof value !== 'object' || value === null) return value;
  if (left === 0) return null;
  if (Array.isArray(value)) return value.map((one) => withLevels(one, left - 1));
  const fields = Object.entries(value).map(([name, one]) => [name, withLevels(one, left - 1)]);
  return Object.fromEntries(fields);
};

const mend = (record: string): string | null => {
  try {
    return JSON.stringify(withLevels(JSON.parse(record), LEVELS));
  } catch {
    return null;
  }
};

/** Earlier versions have stored records that are nested more deeply than SQL can read. One of them is
 * enough to end a step of an update. */
export function mendRecords(db: Database): void {
  for (const { table } of textColumns(db).filter(({ name }) => name === 'record')) {
    const rows = db.all<{ id: number; record: string }>(
      `SELECT rowid AS id, record FROM "${table}" WHERE NOT json_valid(record)`,
    );
    for (const { id, record } of rows) {
      const mended = mend(record);
      if (mended !== null) db.run(`UPDATE "${table}" SET record = ? WHERE rowid = ?`, mended, id);
    }
  }
}
