import { renameSync } from 'node:fs';
import { Database, type Value } from '../../base/database/database';
import { asTemporaryError } from '../../base/database/databaseErrors';
import { type Cell, IsolatedDatabase } from '../../base/database/isolatedDatabase';
import { migrate } from '../../base/database/migrate';
import { migrations } from '../../base/database/migrations';
import { ApiError } from '../../base/http/apiError';
import { removeWhenFree } from '../../base/removeWhenFree';
import { damagedBackup } from './archive';
import { databasePathIn, listColumns } from './snapshot';

const toValue = (cell: Cell): Value => (typeof cell === 'bigint' ? Number(cell) : cell);

/** Returns the version of Tolva's tables in an uploaded database. */
function readVersion(uploaded: IsolatedDatabase): number {
  const [[version] = []] = uploaded.read('PRAGMA user_version');
  if (Number(version) > migrations.length) {
    const text = 'A newer version of Tolva has written this backup. Update Tolva first.';
    throw new ApiError(409, 'newer_backup', text);
  }
  if (!(Number(version) > 0)) throw damagedBackup();
  return Number(version);
}

/**
 * Puts a new database in the place of an uploaded one, with the same rows. Nothing else of the uploaded file is kept:
 * its views, triggers, indexes and conditions could run while the engine works with the data.
 */
export async function copyRows(folder: string): Promise<void> {
  const path = databasePathIn(folder);
  const uploadedPath = `${path}-uploaded`;
  renameSync(path, uploadedPath);
  const uploaded = await IsolatedDatabase.open(uploadedPath);
  try {
    const version = readVersion(uploaded);
    const copy = new Database(path);
    try {
      migrate(copy, { steps: migrations.slice(0, version) });
      copy.exec('PRAGMA foreign_keys = OFF');
      copy.transaction(() => fillTables(copy, uploaded));
    } catch (error) {
      throw asTemporaryError(error) ?? damagedBackup();
    } finally {
      copy.close();
    }
  } finally {
    uploaded.close();
    await removeWhenFree(uploadedPath);
  }
}

function fillTables(copy: Database, uploaded: IsolatedDatabase): void {
  // Triggers fill the search indexes, which a backup does not need.
  const triggers = copy.all<{ name: string; sql: string }>(
    "SELECT name, sql FROM sqlite_schema WHERE type = 'trigger'",
  );
  for (const { name } of triggers) copy.exec(`DROP TRIGGER ${name}`);
  const tables = copy.all<{ name: string }>(
    `SELECT name FROM pragma_table_list
      WHERE schema = 'main' AND type = 'table' AND name NOT LIKE 'sqlite_%'`,
  );
  for (const { name } of tables) {
    // In other quotes, the name of a missing column would be a text.
    const columns = listColumns(copy, name).map((column) => `[${column.name}]`);
    copy.run(`DELETE FROM "${name}"`);
    const sql = `INSERT INTO "${name}" (${columns}) VALUES (${columns.map(() => '?')})`;
    for (const row of uploaded.read(`SELECT ${columns} FROM "${name}" ORDER BY rowid`))
      copy.run(sql, ...row.map(toValue));
  }
  for (const { sql } of triggers) copy.exec(sql);
}
