import { closeSync, openSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { requireEmptyIfNew } from '../newWorkspace';
import { Database, type DatabaseTimeouts } from './database';
import { asTemporaryError } from './databaseErrors';
import { migrate, readSchemaVersion } from './migrate';

/** A copy of the database from before the last update of Tolva. */
export const updateCopyPath = (folder: string): string => join(folder, 'before-update.db');

/** After a month a return to the earlier version is unlikely, and the copy only takes space. */
const COPY_LIFETIME_MS = 30 * 24 * 3600_000;

function deleteExpiredCopy(folder: string): void {
  const madeAt = statSync(updateCopyPath(folder), { throwIfNoEntry: false })?.mtimeMs ?? Date.now();
  if (Date.now() - madeAt <= COPY_LIFETIME_MS) return;
  try {
    rmSync(updateCopyPath(folder), { force: true });
  } catch (error) {
    // Windows deletes no file that another program has open. The next start tries again.
    console.error(error);
  }
}

const createPrivateFile = (path: string) => closeSync(openSync(path, 'a', 0o600));

function requireDiskSpace(folder: string): void {
  const probe = join(folder, 'tolva.db-space');
  try {
    writeFileSync(probe, Buffer.alloc(64 * 1024));
  } finally {
    rmSync(probe, { force: true });
  }
}

function isDiskFull(folder: string): boolean {
  try {
    requireDiskSpace(folder);
    return false;
  } catch (error) {
    if (asTemporaryError(error)) return true;
    throw error;
  }
}

/**
 * VACUUM returns the empty space in the database file to the disk, but slows down the start.
 * Smaller gaps are not worth it, because new data soon fills them.
 */
const MIN_RECLAIMED_BYTES = 64 * 1024 * 1024;

/** Returns the space to the disk that a clean-up has left empty in the database file. */
function reclaimDiskSpace(db: Database): void {
  const empty = db.first<{ bytes: number; share: number }>(
    `SELECT freelist_count * page_size AS bytes, 1.0 * freelist_count / page_count AS share
      FROM pragma_freelist_count, pragma_page_count, pragma_page_size`,
  );
  if (!empty || empty.bytes < MIN_RECLAIMED_BYTES || empty.share < 0.25) return;
  db.attempt(() => {
    db.run('VACUUM');
    db.first('PRAGMA wal_checkpoint(TRUNCATE)');
  });
}

/** Opens the database of a data folder and applies missing migrations. */
export function openDatabase(folder: string, timeouts?: DatabaseTimeouts): Database {
  const path = join(folder, 'tolva.db');
  createPrivateFile(path);
  const isExclusive = isDiskFull(folder);
  const db = new Database(path, timeouts, isExclusive);
  const beforehand = () => {
    const copy = updateCopyPath(folder);
    rmSync(copy, { force: true });
    createPrivateFile(copy);
    db.run('VACUUM INTO ?', copy);
  };
  try {
    requireEmptyIfNew(folder, () => readSchemaVersion(db) === 0);
    migrate(db, { beforehand });
    deleteExpiredCopy(folder);
    reclaimDiskSpace(db);
  } catch (error) {
    db.close();
    throw error;
  }
  if (isExclusive) {
    void db.retryUntilStored(() => {
      requireDiskSpace(folder);
      db.letOthersIn();
    });
  }
  return db;
}

/** Opens the database of an engine that may be running. */
export function openSharedDatabase(folder: string): Database {
  // While the disk is full, the engine may let nobody else in. SQLite would only name a lock.
  requireDiskSpace(folder);
  return new Database(join(folder, 'tolva.db'));
}
