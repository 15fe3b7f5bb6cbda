/*
 * Tracks how far a person has read in a room and derives unread and missed counts from it. The
 * lasting mark is `readTo` in `members`, a message `seq`; callers deal in positions, which count
 * messages from the start of the thread. The missed count is kept only in memory, so
 * `startViewing` has to come before `markRead`, or the messages no longer count as missed.
 */
import { workspaceOf } from '../context';
import { publishInbox } from '../workspaces/threads/inboxRows';
import { clearAddedNotice } from './addedNotices';
import type { RoomContext } from './roomMembers';

/** Clients offer a summary from this number of unread messages on. */
const MIN_MISSED = 10;

/** How many messages people had missed when they opened a room. Kept while they have it open. */
const missedCounts = new Map<string, number>();
const keyOf = ({ workspace, room }: RoomContext): string => `${room.id} ${workspace.person}`;

/** Own messages never count as unread. All messages of one bot turn count as one. */
export const countUnread = ({ workspace, room }: RoomContext): number =>
  workspace.db.first<{ count: number }>(
    `SELECT COUNT(DISTINCT IFNULL(turnId, id)) AS count FROM messages
      WHERE threadId = ?1 AND record ->> 'kind' = 'text' AND record ->> 'authorId' IS NOT ?3
        AND seq > (SELECT readTo FROM members WHERE home = ?2 AND person = ?3)`,
    room.threadId,
    room.id,
    workspace.person,
  )?.count ?? 0;

export const getReadPosition = ({ workspace, room }: RoomContext): number =>
  workspace.db.first<{ count: number }>(
    `SELECT COUNT(*) AS count FROM messages WHERE threadId = ?1
      AND seq <= (SELECT readTo FROM members WHERE home = ?2 AND person = ?3)`,
    room.threadId,
    room.id,
    workspace.person,
  )?.count ?? 0;

/**
 * While the room is open the kept number wins, even after messages are read. Otherwise 9 unread
 * give 0 and 10 give 10.
 */
export function countMissed(context: RoomContext): number {
  const cached = missedCounts.get(keyOf(context));
  if (cached !== undefined) return cached;
  const unread = countUnread(context);
  return unread >= MIN_MISSED ? unread : 0;
}

export function markRead(
  { workspace, room }: RoomContext,
  position = Number.MAX_SAFE_INTEGER,
): void {
  // The mark only moves forward. With `seq` 4, 9 and 12, position 2 gives 9, but a `readTo` of 12
  // stays. `IFNULL` covers an empty thread, since SQLite's two-argument `MAX` returns null if
  // either value is null.
  const sql = `UPDATE members SET readTo = MAX(readTo, IFNULL(
      (SELECT MAX(seq) FROM (SELECT seq FROM messages WHERE threadId = ? ORDER BY seq LIMIT ?)), 0))
    WHERE home = ? AND person = ?`;
  workspace.db.run(sql, room.threadId, Math.floor(position), room.id, workspace.person);
  // Without a mention the comparison is null and no row changes, so the inbox is published only
  // when a mention was cleared.
  const clearMentionSql = `UPDATE members SET mentionId = NULL WHERE home = ? AND person = ?
    AND readTo >= (SELECT seq FROM messages WHERE id = mentionId)`;
  if (workspace.db.run(clearMentionSql, room.id, workspace.person) > 0)
    publishInbox(workspaceOf(workspace, workspace.person));
}

export function startViewing(context: RoomContext): void {
  context.workspace.db.attempt(() => clearAddedNotice(context));
  missedCounts.set(keyOf(context), countMissed(context));
}

export function stopViewing(context: RoomContext): void {
  missedCounts.delete(keyOf(context));
}

export function markCaughtUp(context: RoomContext): void {
  markRead(context);
  // An entry is changed but not created here, since one for a closed room would stay until
  // `stopViewing`.
  if (missedCounts.has(keyOf(context))) missedCounts.set(keyOf(context), 0);
}
