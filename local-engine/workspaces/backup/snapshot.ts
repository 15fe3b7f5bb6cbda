import { join } from 'node:path';
import { Database, type Value } from '../../base/database/database';
import { runInWorker } from '../../base/database/runInWorker';
import type { Workspace } from '../../context';
import { MAX_NAME_LENGTH, readChosenName, saveChosenName } from '../../people/displayNames';
import { openVault, type Vault } from '../vault/vault';
import { buildSaveRoomsSteps, isSavedRoomRow } from './savedRooms';

/**
 * Tables that belong to this engine and not to a workspace, such as sign-ins, sharing, files in
 * the trash, and the state of the search index. Backups leave them out.
 */
const engineTables = [
  'meta',
  'unindexedTexts',
  'textPieces',
  'accounts',
  'sessions',
  'ownerBrowsers',
  'knownBrowsers',
  'pairings',
  'telegramLinks',
  'invitations',
  'members',
  'bridgePairings',
  'passkeys',
  'authenticators',
  'starterAllowances',
  'setAside',
  'storageJobs',
  'botInvites',
  'grants',
  'accessRequests',
  'sharingKeys',
  'lentRequests',
  'rooms',
  'roomInvites',
  'roomRemovals',
  'visits',
  'listings',
  'listingReports',
  'listingRequests',
  'demos',
  'toldLengths',
];

export interface Column {
  name: string;
  type: string;
  pk: number;
}

/**
 * The tables that hold the workspace. Full-text indexes are left out, because the database fills
 * them itself.
 */
export const listWorkspaceTables = (db: Database): string[] =>
  db
    .all<{ name: string }>(
      `SELECT name FROM pragma_table_list
        WHERE schema = 'main' AND type = 'table' AND name NOT LIKE 'sqlite_%'`,
    )
    .map(({ name }) => name)
    .filter((name) => !engineTables.includes(name));

export const listColumns = (db: Database, table: string): Column[] =>
  db.all<Column>('SELECT name, type, pk FROM pragma_table_info(?)', table);

function reencryptSecrets(db: Database, from: Vault, to: Vault): void {
  for (const { id, sealed } of db.all<{ id: string; sealed: string }>(
    'SELECT id, sealed FROM secrets',
  )) {
    db.run('UPDATE secrets SET sealed = ? WHERE id = ?', to.encrypt(from.decrypt(sealed)), id);
  }
}

/**
 * Returns statements that add an index for each reference between tables. Without them, SQLite
 * would read whole tables for each deleted account.
 */
const buildIndexSteps = (db: Database) =>
  db
    .all<{ table: string; column: string }>(
      `SELECT tables.name AS "table", reference."from" AS "column"
        FROM pragma_table_list AS tables JOIN pragma_foreign_key_list(tables.name) AS reference
        WHERE tables.schema = 'main' AND tables.type = 'table'`,
    )
    .map(({ table, column }, index) => ({
      add: `CREATE INDEX reference${index} ON ${table} (${column})`,
      remove: `DROP INDEX reference${index}`,
    }));

export const databasePathIn = (folder: string) => join(folder, 'workspace.db');

/**
 * Writes a workspace into a folder: a database with nothing but this workspace, and the key of
 * its secrets.
 */
export async function takeSnapshot(w: Workspace, folder: string): Promise<void> {
  const path = databasePathIn(folder);
  await w.db.copyTo(path);
  const indexes = buildIndexSteps(w.db);
  await runInWorker(path, [
    ...indexes.map(({ add }): [string] => [add]),
    ...buildSaveRoomsSteps(w),
    ['DELETE FROM accounts WHERE id <> ?', w.accountId],
    ...engineTables
      .filter((table) => table !== 'accounts')
      .map((table): [string] => [
        `DELETE FROM ${table}${table === 'meta' ? ` WHERE NOT (${isSavedRoomRow})` : ''}`,
      ]),
    [
      "INSERT INTO meta (key, value) SELECT 'ownName', ? WHERE ?1 IS NOT NULL",
      readChosenName(w, w.accountId) ?? null,
    ],
    // A restored backup must not send changes to connected services again. So changes that are
    // not finished are marked as expired or uncertain.
    ["UPDATE mutations SET state = 'expired' WHERE state = 'pending_approval'"],
    ["UPDATE mutations SET state = 'uncertain' WHERE state IN ('approved', 'in_flight')"],
    // Deletes the last state of the app triggers. They start with a new one after a restore, and
    // do not report old events.
    ['UPDATE appTriggers SET known = NULL'],
    ["INSERT INTO meta (key, value) VALUES ('savedAt', ?)", String(w.clock.now())],
    ...indexes.map(({ remove }): [string] => [remove]),
  ]);
  const copy = new Database(path);
  try {
    copy.transaction(() => reencryptSecrets(copy, w.vault, openVault(folder)));
  } finally {
    copy.close();
  }
  await runInWorker(path, [
    // Deleted texts could still be read in the free pages of the file and in the full-text
    // indexes, which are rebuilt by a restore.
    ["INSERT INTO messageIndex (messageIndex) VALUES ('delete-all')"],
    ["INSERT INTO wordIndex (wordIndex) VALUES ('delete-all')"],
    ['VACUUM'],
    // The archive contains only the main database file, and closing the database does not always
    // write the WAL into it.
    ['PRAGMA wal_checkpoint(TRUNCATE)'],
  ]);
}

/**
 * Keeps the usage of lent bots as this engine has counted it. Otherwise a restore could refill
 * the budget of a guest or charge another owner.
 */
function removeLoanUsage(db: Database, accountId: string): void {
  db.run(
    `DELETE FROM backup.usage WHERE turnId IN
      (SELECT turnId FROM main.usage WHERE accountId = ? AND grantId IS NOT NULL)`,
    accountId,
  );
  db.run('UPDATE backup.usage SET grantId = NULL');
}

/** Stands for whoever has written a restored message that is not by its user. */
const FORMER_AUTHOR = 'former';

/**
 * Removes references to data of other accounts, which the database itself does not check. Nobody
 * but its owner writes in a person's own workspace.
 */
function removeForeignReferences(db: Database, accountId: string): void {
  for (const table of ['turns', 'queue']) db.run(`UPDATE backup.${table} SET guestId = NULL`);
  db.run(
    `UPDATE backup.runs SET threadId = NULL
      WHERE threadId IN (SELECT id FROM main.threads WHERE accountId <> ?)`,
    accountId,
  );
  // A room would show such a message under the name of somebody else. Only in the history of a lent bot, others
  // have written.
  db.run(`UPDATE backup.messages SET record = json_set(record, '$.authorId', '${FORMER_AUTHOR}')
    WHERE record ->> '$.authorId' IS NOT NULL`);
}

/** Replaces the workspace with a checked snapshot, in one transaction with `restoreMore`. */
export function restoreSnapshot(w: Workspace, folder: string, restoreMore = () => {}): void {
  const { db, accountId } = w;
  db.run('ATTACH ? AS backup', databasePathIn(folder));
  try {
    db.transaction(() => {
      db.exec('PRAGMA defer_foreign_keys = ON');
      const tables = listWorkspaceTables(db).map((name) => ({
        name,
        columns: listColumns(db, name),
      }));
      removeLoanUsage(db, accountId);
      removeForeignReferences(db, accountId);
      for (const { name, columns } of tables) {
        if (!columns.some((column) => column.name === 'accountId')) continue;
        const isOwnRow = name === 'usage' ? 'accountId = ? AND grantId IS NULL' : 'accountId = ?';
        db.run(`DELETE FROM "${name}" WHERE ${isOwnRow}`, accountId);
      }
      for (const { name, columns } of tables) {
        // Leaves out INTEGER primary keys. They only give the order of the rows, so the database
        // assigns new numbers.
        const copiedColumns = columns.filter(({ type, pk }) => !(type === 'INTEGER' && pk === 1));
        const isOwner = (column: Column) => column.name === 'accountId';
        const values: Value[] = copiedColumns.some(isOwner) ? [accountId] : [];
        db.run(
          `INSERT INTO main."${name}" (${copiedColumns.map((column) => `"${column.name}"`).join(', ')})
            SELECT ${copiedColumns.map((column) => (isOwner(column) ? '?' : `"${column.name}"`)).join(', ')}
            FROM backup."${name}" ORDER BY rowid`,
          ...values,
        );
      }
      db.run(
        'UPDATE accounts SET config = (SELECT config FROM backup.accounts) WHERE id = ?',
        accountId,
      );
      const name = "SELECT value FROM backup.meta WHERE key = 'ownName'";
      const ownName = db.first<{ value: string }>(name)?.value;
      if (ownName) saveChosenName(w, accountId, ownName.slice(0, MAX_NAME_LENGTH));
      const secrets = db.all<{ id: string; sealed: string }>(
        'SELECT id, sealed FROM secrets WHERE accountId = ?',
        accountId,
      );
      const backupVault = openVault(folder);
      for (const { id, sealed } of secrets) {
        db.run(
          'UPDATE secrets SET sealed = ? WHERE id = ?',
          w.vault.encrypt(backupVault.decrypt(sealed)),
          id,
        );
      }
      restoreMore();
      w.longTexts.start();
      w.eraser.start();
    });
  } finally {
    db.exec('DETACH backup');
  }
}
