import type { Database } from './database';
import { listTextColumns } from './repairTexts';

/** Values at a greater depth are replaced by null. No real record is nested that deeply. */
const MAX_DEPTH = 500;

const limitDepth = (value: unknown, left: number): unknown => {
  if (typeof value !== 'object' || value === null) return value;
  if (left === 0) return null;
  if (Array.isArray(value)) return value.map((one) => limitDepth(one, left - 1));
  const fields = Object.entries(value).map(([name, one]) => [name, limitDepth(one, left - 1)]);
  return Object.fromEntries(fields);
};

const repairRecord = (record: string): string | null => {
  try {
    return JSON.stringify(limitDepth(JSON.parse(record), MAX_DEPTH));
  } catch {
    return null;
  }
};

/**
 * Earlier versions stored records that are nested more deeply than SQLite can read. A single one
 * makes a migration fail.
 */
export function repairRecords(db: Database): void {
  for (const { table } of listTextColumns(db).filter(({ name }) => name === 'record')) {
    const rows = db.all<{ id: number; record: string }>(
      `SELECT rowid AS id, record FROM "${table}" WHERE NOT json_valid(record)`,
    );
    for (const { id, record } of rows) {
      const repaired = repairRecord(record);
      if (repaired !== null)
        db.run(`UPDATE "${table}" SET record = ? WHERE rowid = ?`, repaired, id);
    }
  }
}
