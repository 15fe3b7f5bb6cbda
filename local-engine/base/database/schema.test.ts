import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { Database } from './database';
import { migrate } from './migrate';

/** Each table with its indexes and triggers, without those that SQLite creates for itself. */
function readSchema(db: Database): string {
  const rows = db.all<{ sql: string }>(`
    SELECT sql FROM sqlite_schema
    WHERE sql IS NOT NULL AND NOT name GLOB 'sqlite_*' AND NOT name GLOB '*Index_*'
    ORDER BY tbl_name COLLATE NOCASE, type IN ('table', 'view') DESC, name
  `);
  // SQLite writes added columns behind the last line of the table, as in "\n, timeZone TEXT)".
  const format = (sql: string) =>
    sql
      .replace(/^ {2}/gm, '')
      .replaceAll('\n, ', ',\n  ')
      .replace(/^(CREATE TABLE .*\n {2}.*[^\n])\)$/s, '$1\n)');
  return rows.map(({ sql }) => `${format(sql)};\n`).join('\n');
}

test('schema.sql shows the tables of a new database', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'tolva-schema-'));
  const db = new Database(join(folder, 'new.db'));
  try {
    migrate(db);
    // After a change of the schema, run "npx vitest run schema -u".
    await expect(readSchema(db)).toMatchFileSnapshot('schema.sql');
  } finally {
    db.close();
    rmSync(folder, { recursive: true, force: true });
  }
});
