import type { Workspace } from '../../context';
import type { Bot } from '../bots/bots';
import type { ThreadSettings } from '../threads/threads';
import type { SearchQuery, SoughtRoom } from './query';

export interface ThreadRow {
  threadId: string;
  threadTitle: string;
  botId: string;
  updatedAt: number;
  settings: string;
  isPutAway: 0 | 1;
}

/** The earlier runs of a routine go into the archive by themselves, to be looked up there. Other chats
 * were put away by their user. */
const isPutAway = `(t.archivedAt > 0 AND t.record ->> '$.automation' IS NOT 1)`;
export const threadColumns = `t.id AS threadId, t.title AS threadTitle, t.botId, t.updatedAt,
  t.record AS settings, ${isPutAway} AS isPutAway`;
/** Chats from another assistant always count; the one value says whether others that were put away do. */
const isListed = `(t.archivedAt IS NULL OR t.record ->> '$.importedFrom' IS NOT NULL
  OR (? AND ${isPutAway}))`;
/** What the earlier runs of a routine said is looked up too. Their title is the same for all and finds
 * none of them. */
export const isReadable = `(${isListed} OR (t.archivedAt > 0 AND t.record ->> '$.automation' IS 1))`;
/** In the own home, or in one of the rooms. */
export const isReached = '(t.accountId = ? OR t.id IN (SELECT value FROM json_each(?)))';
export const threadIdsOf = (rooms: SoughtRoom[]) =>
  JSON.stringify(rooms.map(({ threadId }) => threadId));
export const isMeant = `${isReached}
  AND (? IS NULL OR t.botId = ?) AND (? IS NULL OR t.id = ?)
  AND (? = 0 OR t.record ->> '$.automation' IS NOT 1)`;

export function threadValues(w: Workspace, query: SearchQuery) {
  const [bot, thread] = [query.botId ?? null, query.threadId ?? null];
  const isWanted = [query.withoutRoutines, query.withArchive].map((wish) => (wish ? 1 : 0));
  return [w.accountId, threadIdsOf(query.rooms ?? []), bot, bot, thread, thread, ...isWanted];
}

export const findRoom = ({ rooms }: SearchQuery, { threadId }: ThreadRow) =>
  rooms?.find((room) => room.threadId === threadId);

/** Where a hit stands: in a room, or in a thread of a bot that is still there. */
export function describePlace(bots: Map<string, Bot>, query: SearchQuery, row: ThreadRow) {
  const room = findRoom(query, row);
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

export const listFoundThreads = (w: Workspace, query: SearchQuery): ThreadRow[] =>
  w.db.all(
    `SELECT ${threadColumns} FROM threads t WHERE ${isMeant} AND ${isListed}
      ORDER BY t.updatedAt DESC`,
    ...threadValues(w, query),
  );
