import { join } from 'node:path';
import { Database, type Value } from '../../base/database/database';
import { runApart } from '../../base/database/runApart';
import type { Workspace } from '../../context';
import { keepOwnName, LONGEST_NAME, ownNameOf } from '../../people/names';
import { openSafe, type Safe } from '../safe/safe';
import { isSaved, saveRooms } from './savedRooms';

/** Who may come in, what is granted to him, and what lies aside on this disk is a matter of this engine
 * and no part of the workspace. */
const keptTables = [
  'meta',
  'accounts',
  'sessions',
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
];

export interface Column {
  name: string;
  type: string;
  pk: number;
}

/** The tables that hold the workspace; those of a full-text index fill themselves. */
export const listTables = (db: Database): string[] =>
  db
    .all<{ name: string }>(
      `SELECT name FROM pragma_table_list
        WHERE schema = 'main' AND type = 'table' AND name NOT LIKE 'sqlite_%'`,
    )
    .map(({ name }) => name)
    .filter((name) => !keptTables.includes(name));

export const columnsOf = (db: Database, table: string): Column[] =>
  db.all<Column>('SELECT name, type, pk FROM pragma_table_info(?)', table);

/** Locks all secrets with another key. */
function moveSecrets(db: Database, from: Safe, to: Safe): void {
  for (const { id, sealed } of db.all<{ id: string; sealed: string }>(
    'SELECT id, sealed FROM secrets',
  )) {
    db.run('UPDATE secrets SET sealed = ? WHERE id = ?', to.seal(from.open(sealed)), id);
  }
}

export const databaseIn = (folder: string) => join(folder, 'workspace.db');

/** Writes the workspace into a folder: a database of its own, and the key of its secrets. */
export async function takeSnapshot(w: Workspace, folder: string): Promise<void> {
  const path = databaseIn(folder);
  await w.db.copyTo(path);
  await runApart(path, [
    ...saveRooms(w),
    ['DELETE FROM accounts WHERE id <> ?', w.accountId],
    ...keptTables
      .filter((table) => table !== 'accounts')
      .map((table): [string] => [
        `DELETE FROM ${table}${table === 'meta' ? ` WHERE NOT (${isSaved})` : ''}`,
      ]),
    [
      "INSERT INTO meta (key, value) SELECT 'ownName', ? WHERE ?1 IS NOT NULL",
      ownNameOf(w, w.accountId) ?? null,
    ],
    ["UPDATE turns SET state = 'broken', partialText = NULL WHERE state = 'running'"],
    // What comes back from a backup is never sent to a service again.
    ["UPDATE mutations SET state = 'expired' WHERE state = 'pending_approval'"],
    ["UPDATE mutations SET state = 'uncertain' WHERE state IN ('approved', 'in_flight')"],
    // Nor does a bot hear again of what has happened since.
    ['UPDATE appTriggers SET known = NULL'],
    ["INSERT INTO meta (key, value) VALUES ('savedAt', ?)", String(w.clock.now())],
  ]);
  const copy = new Database(path);
  try {
    copy.transaction(() => moveSecrets(copy, w.safe, openSafe(folder)));
  } finally {
    copy.close();
  }
  await runApart(path, [
    // What was deleted would still lie in the file and in the index, which is made anew anyway.
    ["INSERT INTO messageIndex (messageIndex) VALUES ('delete-all')"],
    ["INSERT INTO wordIndex (wordIndex) VALUES ('delete-all')"],
    ['VACUUM'],
    // Only the one file goes into the archive, and closing does not always bring the log into it.
    ['PRAGMA wal_checkpoint(TRUNCATE)'],
  ]);
}

/** What guests have used of a loan stays in the books of this engine, whatever a backup says of it:
 * otherwise it would refill their budget, or that of somebody else. */
function takeOutLoans(db: Database, accountId: string): void {
  db.run(
    `DELETE FROM backup.usage WHERE turnId IN
      (SELECT turnId FROM main.usage WHERE accountId = ? AND grantId IS NOT NULL)`,
    accountId,
  );
  db.run('UPDATE backup.usage SET grantId = NULL');
}

/** Puts a checked snapshot in the place of the workspace, and what comes with it: all of it, or nothing. */
export function restoreSnapshot(w: Workspace, folder: string, bringMore = () => {}): void {
  const { db, accountId } = w;
  db.run('ATTACH ? AS backup', databaseIn(folder));
  try {
    db.transaction(() => {
      db.exec('PRAGMA defer_foreign_keys = ON');
      const tables = listTables(db).map((name) => ({ name, columns: columnsOf(db, name) }));
      takeOutLoans(db, accountId);
      for (const { name, columns } of tables) {
        if (!columns.some((column) => column.name === 'accountId')) continue;
        const own = name === 'usage' ? 'accountId = ? AND grantId IS NULL' : 'accountId = ?';
        db.run(`DELETE FROM "${name}" WHERE ${own}`, accountId);
      }
      for (const { name, columns } of tables) {
        // A number that only gives the order is given anew.
        const taken = columns.filter(({ type, pk }) => !(type === 'INTEGER' && pk === 1));
        const isOwner = (column: Column) => column.name === 'accountId';
        const values: Value[] = taken.some(isOwner) ? [accountId] : [];
        db.run(
          `INSERT INTO main."${name}" (${taken.map((column) => `"${column.name}"`).join(', ')})
            SELECT ${taken.map((column) => (isOwner(column) ? '?' : `"${column.name}"`)).join(', ')}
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
      if (ownName) keepOwnName(w, accountId, ownName.slice(0, LONGEST_NAME));
      const secrets = db.all<{ id: string; sealed: string }>(
        'SELECT id, sealed FROM secrets WHERE accountId = ?',
        accountId,
      );
      const safe = openSafe(folder);
      for (const { id, sealed } of secrets) {
        db.run('UPDATE secrets SET sealed = ? WHERE id = ?', w.safe.seal(safe.open(sealed)), id);
      }
      bringMore();
      w.erasing.begin();
    });
  } finally {
    db.exec('DETACH backup');
  }
}
