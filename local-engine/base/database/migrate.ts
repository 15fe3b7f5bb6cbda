import { StartFailure } from '../startFailure';
import type { Database } from './database';
import { mendRecords } from './mendRecords';
import { mendTexts } from './mendTexts';
import { versions } from './schema';

export const versionOf = (db: Database): number =>
  db.first<{ user_version: number }>('PRAGMA user_version')?.user_version ?? 0;

interface Migration {
  steps?: string[];
  /** Runs before data is changed that exists already. */
  beforehand?: () => void;
}

/** Brings the data of any earlier version up to date, or leaves it as it is. Data of a later version
 * is left alone. */
export function migrate(db: Database, { steps = versions, beforehand }: Migration = {}): void {
  const version = versionOf(db);
  if (version > steps.length) {
    throw new StartFailure('A newer version of Tolva has written this data. Update Tolva.');
  }
  if (version === steps.length) return;
  if (version > 0) beforehand?.();
  // A step that builds a table anew drops the old one. With foreign keys on, all that hangs on its
  // rows would be deleted; within a transaction they cannot be switched off.
  db.exec('PRAGMA foreign_keys = OFF');
  try {
    db.transaction(() => {
      if (version > 0) mendRecords(db);
      for (const step of steps.slice(version)) db.exec(step);
      if (version > 0) mendTexts(db);
      const [lost] = db.all<{ table: string; parent: string }>('PRAGMA foreign_key_check');
      if (lost) throw new Error(`Rows of ${lost.table} would lose their ${lost.parent}.`);
      db.exec(`PRAGMA user_version = ${steps.length}`);
    });
  } finally {
    db.exec('PRAGMA foreign_keys = ON');
  }
}
