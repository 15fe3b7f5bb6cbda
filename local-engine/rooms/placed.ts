import type { Workspace } from '../context';
import type { Room } from '../homes/rooms';
import type { MessageRecord } from '../wire';
import type { TurnRow } from './turnRows';

/** A stored message with its place in the room. */
export interface Placed extends MessageRecord {
  place: number;
}

interface Row {
  record: string;
  place: number;
}

const read = ({ record, place }: Row): Placed => ({ ...JSON.parse(record), place });

const placeOf = `(SELECT COUNT(*) FROM messages AS before
  WHERE before.threadId = messages.threadId AND before.seq <= messages.seq)`;

/** The latest messages, or the latest before a place; the oldest first. */
export function listPlaced(
  { db }: Workspace,
  { threadId }: Room,
  limit: number,
  before = Number.POSITIVE_INFINITY,
): Placed[] {
  const sql = 'SELECT COUNT(*) AS count FROM messages WHERE threadId = ?';
  const count = db.first<{ count: number }>(sql, threadId)?.count ?? 0;
  const last = Math.min(count, Math.ceil(before) - 1);
  const first = Math.max(0, last - limit);
  return db
    .all<{ record: string }>(
      'SELECT record FROM messages WHERE threadId = ? ORDER BY seq DESC LIMIT ? OFFSET ?',
      threadId,
      last - first,
      count - last,
    )
    .map(({ record }, index) => read({ record, place: last - index }))
    .reverse();
}

export function findPlaced({ db }: Workspace, { threadId }: Room, id: string): Placed | undefined {
  const row = db.first<Row>(
    `SELECT record, ${placeOf} AS place FROM messages WHERE id = ? AND threadId = ?`,
    id,
    threadId,
  );
  return row && read(row);
}

/** What a turn has said and done so far. */
export const listPlacedOf = (
  { db }: Workspace,
  { threadId }: Room,
  { id, afterId }: Pick<TurnRow, 'id' | 'afterId'>,
): Placed[] =>
  db
    .all<Row>(
      `SELECT record, ${placeOf} AS place FROM messages WHERE threadId = ? AND turnId = ?
        AND seq > IFNULL((SELECT seq FROM messages WHERE id = ?), 0) ORDER BY seq`,
      threadId,
      id,
      afterId,
    )
    .map(read);
