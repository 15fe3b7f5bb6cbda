import { StartFailure } from '../startFailure';
import type { Database } from './database';
import { completeEarlierDeeds, earlierDeeds } from './earlierDeeds';
import { earlierImports, noteEarlierImports } from './earlierImports';
import { migrations } from './migrations';
import { repairRecords } from './repairRecords';
import { repairTexts } from './repairTexts';

export const readSchemaVersion = (db: Database): number =>
  db.first<{ user_version: number }>('PRAGMA user_version')?.user_version ?? 0;

interface MigrationOptions {
  steps?: string[];
  /** Runs before existing data is changed; not called for a new database. */
  beforehand?: () => void;
}

/**
 * Applies all missing migrations, or none if one fails. Throws if a newer version of Tolva has
 * written the data.
 */
export function migrate(
  db: Database,
  { steps = migrations, beforehand }: MigrationOptions = {},
): void {
  const version = readSchemaVersion(db);
  if (version > steps.length) {
    throw new StartFailure('This data was written by a newer version of Tolva. Update Tolva.');
  }
  if (version === steps.length) return;
  if (version > 0) beforehand?.();
  // A migration that rebuilds a table drops the old one. With foreign keys on, SQLite would
  // delete all rows that refer to it, and they cannot be switched off inside a transaction.
  db.exec('PRAGMA foreign_keys = OFF');
  try {
    db.transaction(() => {
      if (version > 0) repairRecords(db);
      for (const step of steps.slice(version)) {
        db.exec(step);
        if (step === earlierImports) noteEarlierImports(db);
        if (step === earlierDeeds) completeEarlierDeeds(db);
      }
      if (version > 0) repairTexts(db);
      const [lost] = db.all<{ table: string; parent: string }>('PRAGMA foreign_key_check');
      if (lost)
        throw new Error(
          `The migration would delete rows of ${lost.parent} that ${lost.table} refers to.`,
        );
      db.exec(`PRAGMA user_version = ${steps.length}`);
    });
  } finally {
    db.exec('PRAGMA foreign_keys = ON');
  }
}
