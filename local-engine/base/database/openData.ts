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
  } catch (error) {
    db.close();
    throw error;
  }
  return db;
}
