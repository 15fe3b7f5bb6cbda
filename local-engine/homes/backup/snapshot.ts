import { join } from 'node:path';
import { Database, type Value } from '../../base/database/database';
import type { Workspace } from '../../context';
import { openSafe, type Safe } from '../safe/safe';

/** Who may come in, what is granted to him, and what lies aside on this disk is a matter of this engine
 * and no part of the workspace. */
const keptTables = [
  'meta',
  'accounts',
  'sessions',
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
export function takeSnapshot(w: Workspace, folder: string): void {
  w.db.run('VACUUM INTO ?', databaseIn(folder));
  const copy = new Database(databaseIn(folder));
  try {
    copy.transaction(() => {
      copy.run('DELETE FROM accounts WHERE id <> ?', w.accountId);
      copy.exec('DELETE FROM sessions; DELETE FROM pairings; DELETE FROM meta;');
      copy.exec('DELETE FROM telegramLinks;');
      copy.exec('DELETE FROM invitations; DELETE FROM members; DELETE FROM authenticators;');
      copy.exec('DELETE FROM bridgePairings; DELETE FROM passkeys; DELETE FROM starterAllowances;');
      copy.exec('DELETE FROM setAside; DELETE FROM storageJobs;');
      copy.exec('DELETE FROM botInvites; DELETE FROM sharingKeys; DELETE FROM listings;');
      copy.exec("UPDATE turns SET state = 'broken', partialText = NULL WHERE state = 'running'");
      // What comes back from a backup is never sent to a service again.
      copy.exec("UPDATE mutations SET state = 'expired' WHERE state = 'pending_approval'");
      copy.exec(
        "UPDATE mutations SET state = 'uncertain' WHERE state IN ('approved', 'in_flight')",
      );
      // Nor does a bot hear again of what has happened since.
      copy.exec('UPDATE appTriggers SET known = NULL');
      moveSecrets(copy, w.safe, openSafe(folder));
    });
    // What was deleted would still lie in the file and in the index, which is made anew anyway.
    copy.exec("INSERT INTO messageIndex (messageIndex) VALUES ('delete-all')");
    copy.exec("INSERT INTO wordIndex (wordIndex) VALUES ('delete-all'); VACUUM;");
    // Only the one file goes into the archive, and closing does not always bring the log into it.
    copy.exec('PRAGMA wal_checkpoint(TRUNCATE)');
  } finally {
    copy.close();
  }
}

/** Puts a checked snapshot in the place of the workspace: all of it, or nothing. */
export function restoreSnapshot(w: Workspace, folder: string): void {
  const { db, accountId } = w;
  db.run('ATTACH ? AS backup', databaseIn(folder));
  try {
    db.transaction(() => {
      db.exec('PRAGMA defer_foreign_keys = ON');
      const tables = listTables(db).map((name) => ({ name, columns: columnsOf(db, name) }));
      for (const { name, columns } of tables) {
        if (!columns.some((column) => column.name === 'accountId')) continue;
        db.run(`DELETE FROM "${name}" WHERE accountId = ?`, accountId);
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
      const secrets = db.all<{ id: string; sealed: string }>(
        'SELECT id, sealed FROM secrets WHERE accountId = ?',
        accountId,
      );
      const safe = openSafe(folder);
      for (const { id, sealed } of secrets) {
        db.run('UPDATE secrets SET sealed = ? WHERE id = ?', w.safe.seal(safe.open(sealed)), id);
      }
      w.erasing.begin();
    });
  } finally {
    db.exec('DETACH backup');
  }
}
