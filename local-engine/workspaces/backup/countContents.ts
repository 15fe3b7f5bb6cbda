/*
 * Sums up what one account holds in a database. The same code fits a live database and a backup
 * copy, because countRooms adds the rooms in the rooms table to those saved in meta.
 */
import type { Database } from '../../base/database/database';
import { countRooms } from './savedRooms';

export interface WorkspaceContents {
  bots: number;
  botNames: string[];
  threads: number;
  messages: number;
  files: number;
  /** Rooms that the person owns. */
  rooms: number;
  /** Time of the newest message. */
  newestAt: number | null;
}

type Counts = Omit<WorkspaceContents, 'bots' | 'botNames' | 'rooms'>;

const MAX_NAMES = 50;

export function countContents(db: Database, accountId: string): WorkspaceContents {
  const names = db.all<{ name: string }>(
    "SELECT record ->> '$.name' AS name FROM bots WHERE accountId = ? ORDER BY place",
    accountId,
  );
  // Messages are reached through their threads, so those in rooms, which are accounts of their
  // own, don't count. Without threads, newestAt is null.
  const counts = db.first<Counts>(
    `SELECT
      (SELECT COUNT(*) FROM threads WHERE accountId = ?1) AS threads,
      (SELECT COUNT(*) FROM threads JOIN messages ON threadId = threads.id
        WHERE threads.accountId = ?1) AS messages,
      (SELECT COUNT(*) FROM files WHERE accountId = ?1) AS files,
      (SELECT MAX(lastAt) FROM threads WHERE accountId = ?1) AS newestAt`,
    accountId,
  );
  // With 60 bots, bots is 60 but botNames has 50 entries.
  return {
    ...(counts as Counts),
    rooms: countRooms(db, accountId),
    bots: names.length,
    botNames: names.slice(0, MAX_NAMES).map(({ name }) => name),
  };
}
