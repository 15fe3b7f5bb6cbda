import type { Workspace } from '../../context';
import type { Bot } from '../bots/bots';
import type { ThreadSettings } from '../threads/threads';
import type { SearchQuery } from './searchQuery';

export interface ThreadRow {
  threadId: string;
  threadTitle: string;
  botId: string;
  updatedAt: number;
  settings: string;
  isPutAway: 0 | 1;
}

/**
 * SQL condition for chats that the user has archived. The earlier runs of a routine are archived
 * automatically and do not count.
 */
const isArchivedByUser = `(t.archivedAt > 0 AND t.record ->> '$.automation' IS NOT 1)`;
export const threadColumns = `t.id AS threadId, t.title AS threadTitle, t.botId, t.updatedAt,
  t.record AS settings, ${isArchivedByUser} AS isPutAway`;
/**
 * Imported chats are always included. The parameter says whether chats that the user has archived
 * are too.
 */
const isTitleSearchable = `(t.archivedAt IS NULL OR t.record ->> '$.importedFrom' IS NOT NULL
  OR (? AND ${isArchivedByUser}))`;
/**
 * Messages of earlier routine runs are searched too, but not their titles, which are the same for
 * all runs.
 */
export const isContentSearchable = `(${isTitleSearchable} OR (t.archivedAt > 0 AND t.record ->> '$.automation' IS 1))`;
/** SQL condition for threads that belong to the workspace or to one of the given rooms. */
export const isAccessible = '(t.accountId = ? OR t.id IN (SELECT value FROM json_each(?)))';
export const listRoomThreadIds = (rooms: SearchQuery['rooms']) =>
  JSON.stringify([...(rooms?.keys() ?? [])]);
export const matchesQuery = `${isAccessible}
  AND (? IS NULL OR t.botId = ?) AND (? IS NULL OR t.id = ?)
  AND (? = 0 OR t.record ->> '$.automation' IS NOT 1)`;

export function queryValues(w: Workspace, query: SearchQuery) {
  const [bot, thread] = [query.botId ?? null, query.threadId ?? null];
  const flags = [query.withoutRoutines, query.withArchive].map((isSet) => (isSet ? 1 : 0));
  return [w.accountId, listRoomThreadIds(query.rooms), bot, bot, thread, thread, ...flags];
}

export const findRoomOfThread = ({ rooms }: SearchQuery, { threadId }: ThreadRow) =>
  rooms?.get(threadId);

/** Returns undefined if the bot of the thread was deleted. */
export function describeThreadHit(bots: Map<string, Bot>, query: SearchQuery, row: ThreadRow) {
  const room = findRoomOfThread(query, row);
  const bot = bots.get(row.botId);
  if (room) {
    const { threadId, threadTitle, updatedAt } = row;
    return {
      roomId: room.id,
      threadId,
      threadTitle,
      updatedAt,
      isMainThread: false as const,
      score: 0,
    };
  }
  if (!bot) return undefined;
  const { automation, pinned }: ThreadSettings = JSON.parse(row.settings);
  return {
    botId: bot.id,
    botName: bot.settings.name,
    threadId: row.threadId,
    threadTitle: row.threadTitle,
    isCron: automation === true,
    isPinned: pinned === true,
    isMainThread: row.threadId === bot.threadId,
    ...(row.isPutAway && { isPutAway: true }),
    updatedAt: row.updatedAt,
    score: 0,
  };
}

export const listSearchableThreads = (w: Workspace, query: SearchQuery): ThreadRow[] =>
  w.db.all(
    `SELECT ${threadColumns} FROM threads t WHERE ${matchesQuery} AND ${isTitleSearchable}
      ORDER BY t.updatedAt DESC`,
    ...queryValues(w, query),
  );
