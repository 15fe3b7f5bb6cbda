import { existsSync, readdirSync, renameSync } from 'node:fs';
import { join } from 'node:path';
import { Database, type Value } from '../../base/database/database';
import { listRowRanges } from '../../base/database/listRowRanges';
import { newId } from '../../base/ids';
import { letOthersPass } from '../../base/letOthersPass';
import type { Workspace } from '../../context';
import { renewImportedId } from '../threads/importedIds';
import { openVault } from '../vault/vault';
import { listTablesWithUniqueIds } from './checkSnapshot';
import { databasePathIn, listColumns, listWorkspaceTables } from './snapshot';

/** Changes to connected services and chats from other assistants have ids without hyphens. */
const idInText = /(?:cmi_)?[0-9a-f]{32}|[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}/g;
const newIdLike = (id: string): string => {
  if (id.includes('-')) return newId();
  return `${id.startsWith('cmi_') ? 'cmi_' : ''}${newId().replaceAll('-', '')}`;
};

const readIds = (copy: Database, table: string): string[] =>
  copy.all<{ id: string }>(`SELECT id FROM "${table}"`).map(({ id }) => id);

/** Whether another account of this engine uses any of these ids. */
function isTaken({ db, accountId }: Workspace, table: string, ids: string[]): boolean {
  const isOwned = listColumns(db, table).some(({ name }) => name === 'accountId');
  const isForeign = isOwned
    ? 'accountId <> ?'
    : 'botId NOT IN (SELECT id FROM bots WHERE accountId = ?)';
  const sql = `SELECT 1 FROM "${table}" WHERE ${isForeign} AND id IN (SELECT value FROM json_each(?))`;
  return db.first(`${sql} LIMIT 1`, accountId, JSON.stringify(ids)) !== undefined;
}

/** The ids of imported chats and their messages depend on the id of their bot. */
function renewImportedIds(copy: Database, newIds: Map<string, string>): void {
  const imported = "threads.record ->> '$.importedFrom' IS NOT NULL";
  const rows = copy.all<{ id: string; botId: string }>(
    `SELECT id, botId FROM threads WHERE ${imported} UNION ALL
      SELECT messages.id, botId FROM threads JOIN messages ON threadId = threads.id WHERE ${imported}`,
  );
  for (const { id, botId } of rows) {
    const newBotId = newIds.get(botId);
    if (newBotId && !id.includes('-')) newIds.set(id, renewImportedId(newBotId, id));
  }
}

const BATCH_SIZE = 500;

/** Applies `replace` to every text of a table, in batches. */
async function rewriteTexts(copy: Database, table: string, replace: (text: string) => string) {
  const names = listColumns(copy, table).map(({ name }) => name);
  const list = names.map((name) => `"${name}"`);
  const sql = `UPDATE "${table}" SET ${list.map((name) => `${name} = ?`).join(', ')} WHERE rowid = ?`;
  for (const range of listRowRanges(copy, table, BATCH_SIZE)) {
    const rows = copy.all<Record<string, Value> & { rowId: number }>(
      `SELECT rowid AS rowId, ${list.join(', ')} FROM "${table}" WHERE rowid BETWEEN ? AND ?`,
      ...range,
    );
    copy.transaction(() => {
      for (const row of rows) {
        const values = names.map((name) => row[name] ?? null);
        const changed = values.map((value) => (typeof value === 'string' ? replace(value) : value));
        if (changed.some((value, at) => value !== values[at])) copy.run(sql, ...changed, row.rowId);
      }
    });
    await letOthersPass();
  }
}

/**
 * Gives everything in a backup new ids if another account of this engine uses the old ones. This
 * happens when a backup is restored into a second account while the first one still exists.
 */
export async function replaceIds(w: Workspace, folder: string): Promise<void> {
  const copy = new Database(databasePathIn(folder));
  try {
    const tables = listTablesWithUniqueIds(copy).map((name) => ({
      name,
      ids: readIds(copy, name),
    }));
    if (!tables.some(({ name, ids }) => isTaken(w, name, ids))) return;
    const newIds = new Map(tables.flatMap(({ ids }) => ids.map((id) => [id, newIdLike(id)])));
    renewImportedIds(copy, newIds);
    const botIds = readIds(copy, 'bots');
    const replaceInText = (text: string) => text.replace(idInText, (id) => newIds.get(id) ?? id);
    // A link to a shared page can lead to one account only, so existing links stay with the
    // account that created them.
    copy.exec('PRAGMA foreign_keys = OFF; DELETE FROM shares;');
    const vault = openVault(folder);
    for (const { id, sealed } of copy.all<{ id: string; sealed: string }>(
      'SELECT * FROM secrets',
    )) {
      copy.run(
        'UPDATE secrets SET sealed = ? WHERE id = ?',
        vault.encrypt(replaceInText(vault.decrypt(sealed))),
        id,
      );
    }
    for (const table of listWorkspaceTables(copy)) await rewriteTexts(copy, table, replaceInText);
    for (const id of botIds) {
      const sql = "UPDATE bots SET formerIds = formerIds || ' ' || ? WHERE id = ?";
      copy.run(sql, id, replaceInText(id));
    }
    const files = join(folder, 'files');
    for (const name of existsSync(files) ? readdirSync(files) : []) {
      renameSync(join(files, name), join(files, replaceInText(name)));
    }
  } finally {
    copy.close();
  }
}
