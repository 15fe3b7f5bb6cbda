/*
 * Gives the things in an unpacked backup new ids when another account of the engine already uses
 * some of them. It collects the ids of the tables that `tablesWithIds` names, maps each to a fresh
 * one, and applies that single map to sealed secrets, table texts and file names, so that
 * references still meet. If nothing is taken, the folder stays as it is.
 */
import { existsSync, readdirSync, renameSync } from 'node:fs';
import { join } from 'node:path';
import { setImmediate as giveWay } from 'node:timers/promises';
import { Database, type Value } from '../../base/database/database';
import { newId } from '../../base/ids';
import type { Workspace } from '../../context';
import { openSafe } from '../safe/safe';
import { tablesWithIds } from './checkSnapshot';
import { columnsOf, databaseIn, listTables } from './snapshot';

/**
 * Two forms are found, also within longer text: in `vault:<id>` only the id is replaced. `renewed`
 * keeps the form of the old id.
 */
const idInText = /cmi_[0-9a-f]{32}|[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}/g;
const renewed = (id: string): string =>
  id.startsWith('cmi_') ? `cmi_${newId().replaceAll('-', '')}` : newId();

const idsIn = (copy: Database, table: string): string[] =>
  copy.all<{ id: string }>(`SELECT id FROM "${table}"`).map(({ id }) => id);

/** Whether another account of this engine has rows with some of these ids. */
function isTaken({ db, accountId }: Workspace, table: string, ids: string[]): boolean {
  // A table without `accountId` is judged by the owner of its `botId`. Rows of the restoring
  // account do not count as taken.
  const isOwned = columnsOf(db, table).some(({ name }) => name === 'accountId');
  const isForeign = isOwned
    ? 'accountId <> ?'
    : 'botId NOT IN (SELECT id FROM bots WHERE accountId = ?)';
  // The ids travel as one JSON parameter, so their number does not change the statement.
  const sql = `SELECT 1 FROM "${table}" WHERE ${isForeign} AND id IN (SELECT value FROM json_each(?))`;
  return db.first(`${sql} LIMIT 1`, accountId, JSON.stringify(ids)) !== undefined;
}

const PART = 500;

/** Names the same things anew in every text of a table. */
async function rewrite(copy: Database, table: string, rename: (text: string) => string) {
  const names = columnsOf(copy, table).map(({ name }) => name);
  const list = names.map((name) => `"${name}"`);
  const sql = `UPDATE "${table}" SET ${list.map((name) => `${name} = ?`).join(', ')} WHERE rowid = ?`;
  // Pages by rowid and gives way to other work between parts: 1200 rows take parts of 500, 500 and
  // 200, then an empty read ends the loop.
  for (let last = 0; ; await giveWay()) {
    const rows = copy.all<Record<string, Value> & { rowId: number }>(
      `SELECT rowid AS rowId, ${list.join(', ')} FROM "${table}" WHERE rowid > ? ORDER BY rowid LIMIT ${PART}`,
      last,
    );
    if (rows.length === 0) return;
    copy.transaction(() => {
      for (const row of rows) {
        const values = names.map((name) => row[name] ?? null);
        const changed = values.map((value) => (typeof value === 'string' ? rename(value) : value));
        // Rows without a renamed id are not written. Values other than strings pass through
        // unchanged.
        if (changed.some((value, at) => value !== values[at])) copy.run(sql, ...changed, row.rowId);
      }
    });
    last = rows.at(-1)?.rowId ?? last;
  }
}

/** A backup can come back beside the workspace that it was made of. Then its things get new ids. */
export async function renewIds(w: Workspace, folder: string): Promise<void> {
  const copy = new Database(databaseIn(folder));
  try {
    const tables = tablesWithIds(copy).map((name) => ({ name, ids: idsIn(copy, name) }));
    if (!tables.some(({ name, ids }) => isTaken(w, name, ids))) return;
    // The map is complete before anything is renamed. Ids that are not in it stay as they are, and
    // so do new ones if a text is passed through twice.
    const fresh = new Map(tables.flatMap(({ ids }) => ids.map((id) => [id, renewed(id)])));
    const rename = (text: string) => text.replace(idInText, (id) => fresh.get(id) ?? id);
    // A link leads to one page only: those that were given out stay where they are.
    copy.exec('PRAGMA foreign_keys = OFF; DELETE FROM shares;');
    // Sealed values hide their ids from a plain text replacement, so they are opened, renamed and
    // sealed again with the key in the folder.
    const safe = openSafe(folder);
    for (const { id, sealed } of copy.all<{ id: string; sealed: string }>(
      'SELECT * FROM secrets',
    )) {
      copy.run(
        'UPDATE secrets SET sealed = ? WHERE id = ?',
        safe.seal(rename(safe.open(sealed))),
        id,
      );
    }
    for (const table of listTables(copy)) await rewrite(copy, table, rename);
    const files = join(folder, 'files');
    // Files are named by id, so they must follow their rows. The folder is absent when the backup
    // holds no files.
    for (const name of existsSync(files) ? readdirSync(files) : []) {
      renameSync(join(files, name), join(files, rename(name)));
    }
  } finally {
    copy.close();
  }
}
