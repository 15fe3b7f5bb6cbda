import type { Workspace } from '../../context';
import { findThread } from '../../homes/threads/threads';
import type { MessageRecord, ToolCall } from '../../wire';
import type { Turn } from '../turn/turn';

const KEY = 'asksMoreSince';

/** Since when bots ask before calls that they had free before: the first start that knows of it. */
export function asksSince({ db, clock }: Pick<Workspace, 'db' | 'clock'>): number {
  db.run('INSERT OR IGNORE INTO meta (key, value) VALUES (?, ?)', KEY, String(clock.now()));
  return Number(db.first<{ value: string }>('SELECT value FROM meta WHERE key = ?', KEY)?.value);
}

/** Whether the routines of a bot did the same when nobody was asked about it. They go on as they were
 * set up; what is new in them is asked about. */
export function ranBefore(turn: Turn, isSame: (call: ToolCall) => boolean): boolean {
  const { w, botId, threadId } = turn;
  const since = asksSince(w);
  if (!findThread(w, threadId).settings.automation) return false;
  return w.db
    .all<{ record: string }>(
      `SELECT m.record FROM threads t CROSS JOIN messages m ON m.threadId = t.id
        WHERE t.botId = ? AND t.record ->> '$.automation' = 1 AND m.at < ?
          AND m.record ->> '$.tool.ok' = 1 AND m.record ->> '$.call.name' IS NOT NULL`,
      botId,
      since,
    )
    .some(({ record }) => {
      const { call }: MessageRecord = JSON.parse(record);
      return call !== undefined && isSame(call);
    });
}
