import { rmSync } from 'node:fs';
import { setImmediate as giveWay } from 'node:timers/promises';
import type { Database } from './database';
import { copyIn } from './openData';

const MARK = 'erasing';
/** In pages of the search index. One step takes about 20 ms. */
const STEP = 100;
const indexes = ['messageIndex', 'wordIndex'];

/**
 * Makes illegible what was deleted for ever. SQLite overwrites the rows themselves; their words stand
 * on in the search index, in the log and in the copy made before an update.
 */
export class Erasing {
  /** Ends when nothing is left to erase. */
  done: Promise<void> = Promise.resolve();

  constructor(
    private readonly db: Database,
    private readonly folder: string,
  ) {
    if (db.first('SELECT key FROM meta WHERE key = ?', MARK)) this.goOn();
  }

  /** Belongs into the transaction that deletes: should the process end, the next one goes on. */
  begin(): void {
    this.db.run('INSERT OR REPLACE INTO meta (key, value) VALUES (?, ?)', MARK, '1');
    this.db.afterCommit(() => this.goOn());
  }

  private goOn(): void {
    this.done = this.done.then(() => this.erase()).catch(console.error);
  }

  private async erase(): Promise<void> {
    // Begins to merge the whole index, then goes on with it.
    for (const index of indexes) {
      for (let pages = -STEP; await this.merge(index, pages); pages = STEP) await giveWay();
    }
    rmSync(copyIn(this.folder), { force: true });
    await this.db.insist(() => this.db.run('DELETE FROM meta WHERE key = ?', MARK));
    await this.db.insist(() => this.db.first('PRAGMA wal_checkpoint(TRUNCATE)'));
  }

  /** False when there was nothing to do. */
  private merge(index: string, pages: number): Promise<boolean> {
    const countChanges = () =>
      this.db.first<{ count: number }>('SELECT total_changes() AS count')?.count ?? 0;
    return this.db.insist(() => {
      const before = countChanges();
      this.db.run(`INSERT INTO ${index} (${index}, rank) VALUES ('merge', ?)`, pages);
      return countChanges() - before > 1;
    });
  }
}
