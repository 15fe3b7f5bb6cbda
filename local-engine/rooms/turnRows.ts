import type { Workspace } from '../context';
import type { Room } from '../homes/rooms';

/** The turn of a bot in a room. It has its place from the moment on in which it was asked for. */
export interface TurnRow {
  id: string;
  botId: string;
  state: 'waiting' | 'running' | 'done' | 'stopped' | 'broken';
  /** Who has asked; null when nobody has. */
  askedBy: string | null;
  /** The message below which it stands while it has said nothing. */
  afterId: string | null;
  /** When that was written. */
  askedAt: number | null;
  stoppedBy: string | null;
  /** What a stopped turn had written. */
  partialText: string | null;
  /** As which memory the room keeps its words. */
  memoryId: string | null;
}

const select = `SELECT queue.id, queue.botId, IFNULL(turns.state, queue.state) AS state,
    queue.guestId AS askedBy, IFNULL(replyToId, afterId) AS afterId, stoppedBy, partialText, memoryId,
    (SELECT at FROM messages WHERE messages.id = IFNULL(replyToId, afterId)) AS askedAt
  FROM queue LEFT JOIN turns ON turns.id = queue.id
  WHERE queue.threadId = ? AND (turns.id IS NOT NULL OR queue.state = 'waiting')
    AND IFNULL(turns.state, '') <> 'retried'`;

/** Turns by their ids, and those that were asked for by one of these messages. */
export const listTurns = (
  { db }: Workspace,
  { threadId }: Room,
  ids: string[],
  messageIds: string[],
): TurnRow[] =>
  db.all<TurnRow>(
    `${select} AND (queue.id IN (SELECT value FROM json_each(?))
      OR IFNULL(replyToId, afterId) IN (SELECT value FROM json_each(?))) ORDER BY queue.seq`,
    threadId,
    JSON.stringify(ids),
    JSON.stringify(messageIds),
  );

export const lookUpTurn = ({ db }: Workspace, { threadId }: Room, id: string) =>
  db.first<TurnRow>(`${select} AND queue.id = ?`, threadId, id);

/** The turn that runs, else the one that comes next. */
export const findActiveTurn = ({ db }: Workspace, { threadId }: Room): TurnRow | undefined =>
  db.first<TurnRow>(
    `${select} AND (turns.state = 'running' OR queue.state = 'waiting')
      ORDER BY turns.state IS NULL, queue.seq`,
    threadId,
  );

export const listWaiting = ({ db }: Workspace, { threadId }: Room): TurnRow[] =>
  db.all<TurnRow>(`${select} AND queue.state = 'waiting' ORDER BY queue.seq`, threadId);
