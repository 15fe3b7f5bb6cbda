/*
 * Reads stored messages of a room for one reader and numbers them by their position in the thread.
 * Each path ends in `read`, which parses the record and puts the engine's own texts and cards into
 * the reader's language without changing what is stored. One lookup pages backwards through the
 * thread, another finds a single message, and the last collects what one turn has written.
 */
import { sayCard, sayLine } from '../base/words/wording';
import type { Workspace } from '../context';
import type { Room } from '../homes/rooms';
import type { CardRecord, MessageRecord } from '../wire';
import type { TurnRow } from './turnRows';

/** A stored message with its place in the room. */
export interface Placed extends MessageRecord {
  place: number;
}

interface Row {
  record: string;
  place: number;
}

const readCard = (w: Workspace, card: CardRecord): CardRecord =>
  card.words ? { ...card, ...sayCard(w, card.words) } : card;

/** What the engine has said there is in the reader's language. */
function read(w: Workspace, { record, place }: Row): Placed {
  const message: MessageRecord = JSON.parse(record);
  const { wording, text, card } = message;
  return {
    ...message,
    ...(card && { card: readCard(w, card) }),
    text: wording ? sayLine(w, wording) : text,
    place,
  };
}

/**
 * Counts the messages up to and including this one, so the first has place 1.
 */
const placeOf = `(SELECT COUNT(*) FROM messages AS before
  WHERE before.threadId = messages.threadId AND before.seq <= messages.seq)`;

/** The latest messages, or the latest before a place; the oldest first. */
export function listPlaced(
  w: Workspace,
  { threadId }: Room,
  limit: number,
  before = Number.POSITIVE_INFINITY,
): Placed[] {
  const sql = 'SELECT COUNT(*) AS count FROM messages WHERE threadId = ?';
  const { db } = w;
  const count = db.first<{ count: number }>(sql, threadId)?.count ?? 0;
  // With 50 messages, a limit of 20 and `before` 31, `last` is 30 and `first` is 10: the query
  // skips the 20 newest and takes 20, which get places 30 down to 11 before the list is reversed.
  // Without `before`, `last` is 50.
  const last = Math.min(count, Math.ceil(before) - 1);
  const first = Math.max(0, last - limit);
  return db
    .all<{ record: string }>(
      'SELECT record FROM messages WHERE threadId = ? ORDER BY seq DESC LIMIT ? OFFSET ?',
      threadId,
      last - first,
      count - last,
    )
    .map(({ record }, index) => read(w, { record, place: last - index }))
    .reverse();
}

export function findPlaced(w: Workspace, { threadId }: Room, id: string): Placed | undefined {
  const row = w.db.first<Row>(
    `SELECT record, ${placeOf} AS place FROM messages WHERE id = ? AND threadId = ?`,
    id,
    threadId,
  );
  return row && read(w, row);
}

/** What a turn has said and done so far. */
export const listPlacedOf = (
  w: Workspace,
  { threadId }: Room,
  { id, afterId }: Pick<TurnRow, 'id' | 'afterId'>,
): Placed[] =>
  w.db
    .all<Row>(
      `SELECT record, ${placeOf} AS place FROM messages WHERE threadId = ? AND turnId = ?
        AND seq > IFNULL((SELECT seq FROM messages WHERE id = ?), 0) ORDER BY seq`,
      threadId,
      id,
      afterId,
    )
    .map((row) => read(w, row));
