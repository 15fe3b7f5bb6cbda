import { rmSync } from 'node:fs';
import { letOthersPass } from '../letOthersPass';
import type { Database } from './database';
import { updateCopyPath } from './openDatabase';

const PENDING_KEY = 'erasing';
/**
 * How many pages of a search index are merged in one step. A step takes about 20 ms, so it does
 * not block the engine for long.
 */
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
   * Starts to erase the remains of deleted data. Call it inside the transaction that deletes. If
   * the process ends too early, the next start resumes the work.
   */
  start(): void {
    this.db.run('INSERT OR REPLACE INTO meta (key, value) VALUES (?, ?)', PENDING_KEY, '1');
    this.db.afterCommit(() => this.resume());
  }

  private resume(): void {
    this.done = this.done.then(() => this.erase()).catch(console.error);
  }

  private async erase(): Promise<void> {
    // Merging a search index removes deleted words from it. For SQLite, a negative number starts
    // to merge the whole index, and a positive one continues the merge.
    for (const index of searchIndexes) {
      for (let pages = -MERGE_PAGES; await this.merge(index, pages); pages = MERGE_PAGES)
        await letOthersPass();
    }
    rmSync(updateCopyPath(this.folder), { force: true });
    await this.db.retryUntilStored(() =>
      this.db.run('DELETE FROM meta WHERE key = ?', PENDING_KEY),
    );
    await this.db.retryUntilStored(() => this.db.first('PRAGMA wal_checkpoint(TRUNCATE)'));
  }

  /** Merges a part of a search index. Returns false if there was nothing to merge. */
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
