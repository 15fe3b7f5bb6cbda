import type { Workspace } from '../../context';
import type { MessageRecord, ToolCall } from '../../wire';
import { requireThread } from '../../workspaces/threads/threads';
import type { Turn } from '../turn/turn';

const META_KEY = 'asksMoreSince';

/**
 * Returns when Tolva was updated to a version in which more kinds of tool calls need approval.
 * The time is stored at the first start of such a version.
 */
export function getStricterApprovalsSince({ db, clock }: Pick<Workspace, 'db' | 'clock'>): number {
  db.run('INSERT OR IGNORE INTO meta (key, value) VALUES (?, ?)', META_KEY, String(clock.now()));
  return Number(
    db.first<{ value: string }>('SELECT value FROM meta WHERE key = ?', META_KEY)?.value,
  );
}

/**
 * Returns whether a routine of this bot already made the same call before that update. Such calls
 * run without approval, so that existing routines keep working.
 */
export function hasRunUnattended(turn: Turn, isSame: (call: ToolCall) => boolean): boolean {
  const { w, botId, threadId } = turn;
  const since = getStricterApprovalsSince(w);
  if (!requireThread(w, threadId).settings.automation) return false;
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
