import { renameSync, statSync } from 'node:fs';
import { Database, type Value } from '../../base/database/database';
import { asTemporaryError } from '../../base/database/databaseErrors';
import { type Cell, IsolatedDatabase } from '../../base/database/isolatedDatabase';
import { migrate } from '../../base/database/migrate';
import { migrations } from '../../base/database/migrations';
import { ApiError } from '../../base/http/apiError';
import { removeWhenFree } from '../../base/removeWhenFree';
import { damagedBackup } from './archive';
import { databasePathIn, listColumns } from './snapshot';

const PAGE_SIZE = 4096;
const MIN_PAGES = 1000;

function toValue(cell: Cell): Value {
  // Only an edited backup has numbers that JavaScript cannot hold.
  if (typeof cell === 'bigint') throw damagedBackup();
  return cell;
}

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
      // If this fails, the copy is deleted.
      copy.exec('PRAGMA foreign_keys = OFF; PRAGMA journal_mode = OFF');
      // Many rows of an edited file can share the same large text.
      const most = MIN_PAGES + (2 * statSync(uploadedPath).size) / PAGE_SIZE;
      copy.exec(`PRAGMA max_page_count = ${Math.ceil(most)}`);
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
  const tables = copy.all<{ name: string; sql: string }>(
    `SELECT name, sql FROM pragma_table_list AS list JOIN sqlite_schema USING (name)
      WHERE list.schema = 'main' AND list.type = 'table' AND name NOT LIKE 'sqlite_%'`,
  );
  const definitions = new Set([...uploaded.read('SELECT sql FROM sqlite_schema')].flat());
  for (const { name, sql: definition } of tables) {
    // A view could have rows without end.
    if (!definitions.has(definition)) throw damagedBackup();
    const columns = listColumns(copy, name).map((column) => `"${column.name}"`);
    copy.run(`DELETE FROM "${name}"`);
    const sql = `INSERT INTO "${name}" (${columns}) VALUES (${columns.map(() => '?')})`;
    for (const row of uploaded.read(`SELECT ${columns} FROM "${name}" ORDER BY rowid`))
      copy.run(sql, ...row.map(toValue));
  }
  for (const { sql } of triggers) copy.exec(sql);
}
