import { rmSync } from 'node:fs';
import { setImmediate as yieldToEventLoop } from 'node:timers/promises';
import type { Database } from './database';
import { updateCopyPath } from './openDatabase';

const PENDING_KEY = 'erasing';
/** In pages of the search index. One step takes about 20 ms. */
const MERGE_PAGES = 100;
const searchIndexes = ['messageIndex', 'wordIndex'];

/**
 * Makes permanently deleted content unrecoverable. SQLite overwrites the rows themselves, but
 * their words remain in the search indexes, in the write-ahead log and in the copy made before an
 * update.
 */
export class DataEraser {
  /** Resolves when nothing is left to erase. */
  done: Promise<void> = Promise.resolve();

  constructor(
    private readonly db: Database,
    private readonly folder: string,
  ) {
    if (db.first('SELECT key FROM meta WHERE key = ?', PENDING_KEY)) this.resume();
  }

  /**
   * Call it inside the transaction that deletes. If the process ends before the work is done, the
   * next start resumes it.
   */
  start(): void {
    this.db.run('INSERT OR REPLACE INTO meta (key, value) VALUES (?, ?)', PENDING_KEY, '1');
    this.db.afterCommit(() => this.resume());
  }

  private resume(): void {
    this.done = this.done.then(() => this.erase()).catch(console.error);
  }

  private async erase(): Promise<void> {
    // For SQLite, a negative number starts to merge the whole index, and a positive one continues
    // the merge.
    for (const index of searchIndexes) {
      for (let pages = -MERGE_PAGES; await this.merge(index, pages); pages = MERGE_PAGES)
        await yieldToEventLoop();
    }
    rmSync(updateCopyPath(this.folder), { force: true });
    await this.db.retryUntilStored(() =>
      this.db.run('DELETE FROM meta WHERE key = ?', PENDING_KEY),
    );
    await this.db.retryUntilStored(() => this.db.first('PRAGMA wal_checkpoint(TRUNCATE)'));
  }

  /** Returns false if there was nothing to merge. */
  private merge(index: string, pages: number): Promise<boolean> {
    const countChanges = () =>
      this.db.first<{ count: number }>('SELECT total_changes() AS count')?.count ?? 0;
    return this.db.retryUntilStored(() => {
      const before = countChanges();
      this.db.run(`INSERT INTO ${index} (${index}, rank) VALUES ('merge', ?)`, pages);
      return countChanges() - before > 1;
    });
  }
}
