import { closeSync, openSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { Database, type Patience } from './database';
import { migrate } from './migrate';
import { passingTrouble } from './trouble';

/** The database as it was before the last update of Tolva changed it. */
export const copyIn = (folder: string): string => join(folder, 'before-update.db');

/** After that nobody goes back, and the copy only takes room. */
const KEPT_FOR = 30 * 24 * 3600_000;

function dropOldCopy(folder: string): void {
  const madeAt = statSync(copyIn(folder), { throwIfNoEntry: false })?.mtimeMs ?? Date.now();
  if (Date.now() - madeAt > KEPT_FOR) rmSync(copyIn(folder), { force: true });
}

const createPrivate = (path: string) => closeSync(openSync(path, 'a', 0o600));

function isDiskFull(folder: string): boolean {
  const trial = join(folder, 'room');
  try {
    writeFileSync(trial, Buffer.alloc(64 * 1024));
    return false;
  } catch (error) {
    if (passingTrouble(error)) return true;
    throw error;
  } finally {
    rmSync(trial, { force: true });
  }
}

/** Less than that is not worth a slower start; the database itself fills it again. */
const MUCH = 64 * 1024 * 1024;

/** Gives the disk back what a clean-up has left empty. */
function giveRoomBack(db: Database): void {
  const empty = db.first<{ bytes: number; share: number }>(
    `SELECT freelist_count * page_size AS bytes, 1.0 * freelist_count / page_count AS share
      FROM pragma_freelist_count, pragma_page_count, pragma_page_size`,
  );
  if (!empty || empty.bytes < MUCH || empty.share < 0.25) return;
  db.attempt(() => {
    db.run('VACUUM');
    db.first('PRAGMA wal_checkpoint(TRUNCATE)');
  });
}

/** Opens the database of a data folder and brings it up to date. */
export function openData(folder: string, patience?: Patience): Database {
  dropOldCopy(folder);
  const path = join(folder, 'tolva.db');
  createPrivate(path);
  const db = new Database(path, patience, isDiskFull(folder));
  const beforehand = () => {
    const copy = copyIn(folder);
    rmSync(copy, { force: true });
    createPrivate(copy);
    db.run('VACUUM INTO ?', copy);
  };
  try {
    migrate(db, { beforehand });
    giveRoomBack(db);
  } catch (error) {
    db.close();
    throw error;
  }
  return db;
}
