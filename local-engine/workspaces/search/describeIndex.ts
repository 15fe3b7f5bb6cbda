import type { Workspace } from '../../context';
import type { SearchQuery } from './searchQuery';
import { isAccessible, listRoomThreadIds } from './searchThreads';

/**
 * The size is estimated from the number of pages: adding up the pages themselves would read the
 * whole index.
 */
const INDEX_PAGE_BYTES = 4050;

function measureIndex({ db }: Workspace): number {
  const row = db.first<{ pages: number | null }>(
    `SELECT SUM(last) AS pages FROM
      (SELECT MAX(pgno >> 1) AS last FROM messageIndex_idx GROUP BY segid
        UNION ALL SELECT MAX(pgno >> 1) FROM wordIndex_idx GROUP BY segid)`,
  );
  return (row?.pages ?? 0) * INDEX_PAGE_BYTES;
}

export function describeIndex(w: Workspace, rooms: SearchQuery['rooms']) {
  const count = (sql: string, ...more: string[]) =>
    w.db.first<{ count: number }>(sql, w.accountId, ...more)?.count ?? 0;
  const roomThreads = listRoomThreadIds(rooms);
  const bots = count('SELECT COUNT(*) AS count FROM bots WHERE accountId = ?');
  const threads = count(
    `SELECT COUNT(*) AS count FROM threads t WHERE ${isAccessible}`,
    roomThreads,
  );
  const cronThreads = count(
    "SELECT COUNT(*) AS count FROM threads WHERE accountId = ? AND record ->> '$.automation' = 1",
  );
  // `CROSS JOIN` fixes the order of the tables. SQLite then counts in the small index of messages
  // by thread, without reading the messages.
  const messages = count(
    `SELECT COUNT(*) AS count FROM threads t CROSS JOIN messages m ON m.threadId = t.id
      WHERE ${isAccessible}`,
    roomThreads,
  );
  const memory = count(
    'SELECT COUNT(*) AS count FROM notes WHERE botId IN (SELECT id FROM bots WHERE accountId = ?)',
  );
  return {
    counts: {
      bots,
      threads,
      cronThreads,
      humanThreads: threads - cronThreads,
      messages,
      memory,
      total: bots + threads + messages + memory,
    },
    // The index changes in the same transaction as the data. Only long texts follow a moment later.
    lastSyncedAt: w.clock.now(),
    lastSyncDurationMs: 0,
    indexBytes: measureIndex(w),
  };
}
