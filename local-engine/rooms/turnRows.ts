import type { Workspace } from '../context';
import type { Room } from '../workspaces/rooms';

/** A turn of a bot in a room. It has a position in the conversation as soon as it is requested. */
export interface TurnRow {
  id: string;
  botId: string;
  state: 'waiting' | 'running' | 'done' | 'stopped' | 'broken';
  /** Null if no person asked for the turn. */
  askedBy: string | null;
  /** The message below which the turn appears while it has no messages of its own. */
  afterId: string | null;
  /** The time of the message in `afterId`. */
  askedAt: number | null;
  stoppedBy: string | null;
  partialText: string | null;
  memoryId: string | null;
}

const selectTurns = `SELECT queue.id, queue.botId, IFNULL(turns.state, queue.state) AS state,
    queue.guestId AS askedBy, IFNULL(replyToId, afterId) AS afterId, stoppedBy, partialText, memoryId,
    (SELECT at FROM messages WHERE messages.id = IFNULL(replyToId, afterId)) AS askedAt
  FROM queue LEFT JOIN turns ON turns.id = queue.id
  WHERE queue.threadId = ? AND (turns.id IS NOT NULL OR queue.state = 'waiting')
    AND IFNULL(turns.state, '') <> 'retried'`;

/** Returns the turns with these ids, and those that answer one of these messages. */
export const listTurns = (
  { db }: Workspace,
  { threadId }: Room,
  ids: string[],
  messageIds: string[],
): TurnRow[] =>
  db.all<TurnRow>(
    `${selectTurns} AND (queue.id IN (SELECT value FROM json_each(?))
      OR IFNULL(replyToId, afterId) IN (SELECT value FROM json_each(?))) ORDER BY queue.seq`,
    threadId,
    JSON.stringify(ids),
    JSON.stringify(messageIds),
  );

export const findTurn = ({ db }: Workspace, { threadId }: Room, id: string) =>
  db.first<TurnRow>(`${selectTurns} AND queue.id = ?`, threadId, id);

export const findActiveTurn = ({ db }: Workspace, { threadId }: Room): TurnRow | undefined =>
  db.first<TurnRow>(
    `${selectTurns} AND (turns.state = 'running' OR queue.state = 'waiting')
      ORDER BY turns.state IS NULL, queue.seq`,
    threadId,
  );

export const listQueuedTurns = ({ db }: Workspace, { threadId }: Room): TurnRow[] =>
  db.all<TurnRow>(`${selectTurns} AND queue.state = 'waiting' ORDER BY queue.seq`, threadId);
