import type { Workspace } from '../../context';
import type { SoughtRoom } from './query';
import { isReached, threadIdsOf } from './threadRows';

/** Adding up the pages themselves would read the whole index; how many there are is known. */
const indexPageBytes = 4050;

function measureIndex({ db }: Workspace): number {
  const row = db.first<{ pages: number | null }>(
    `SELECT SUM(last) AS pages FROM
      (SELECT MAX(pgno >> 1) AS last FROM messageIndex_idx GROUP BY segid
        UNION ALL SELECT MAX(pgno >> 1) FROM wordIndex_idx GROUP BY segid)`,
  );
  return (row?.pages ?? 0) * indexPageBytes;
}

export function describeIndex(w: Workspace, rooms: SoughtRoom[]) {
  const count = (sql: string, ...more: string[]) =>
    w.db.first<{ count: number }>(sql, w.accountId, ...more)?.count ?? 0;
  const roomThreads = threadIdsOf(rooms);
  const bots = count('SELECT COUNT(*) AS count FROM bots WHERE accountId = ?');
  const threads = count(`SELECT COUNT(*) AS count FROM threads t WHERE ${isReached}`, roomThreads);
  const cronThreads = count(
    "SELECT COUNT(*) AS count FROM threads WHERE accountId = ? AND record ->> '$.automation' = 1",
  );
  // Counted over the small index of the threads' messages instead of the messages themselves.
  const messages = count(
    `SELECT COUNT(*) AS count FROM threads t CROSS JOIN messages m ON m.threadId = t.id
      WHERE ${isReached}`,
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
    // The index changes together with what it describes.
    lastSyncedAt: w.clock.now(),
    lastSyncDurationMs: 0,
    indexBytes: measureIndex(w),
  };
}
