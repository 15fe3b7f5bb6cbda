/*
 * Reads the stored messages of a room's thread and numbers them. The position is not stored but
 * derived from the order of `seq`, either by SQL for single rows or by arithmetic for a page. All
 * readers pass their rows through `parseMessage`, which also translates the engine's own texts.
 */
import { formatCard, formatLine } from '../base/texts/translatableText';
import type { Workspace } from '../context';
import type { CardRecord, MessageRecord } from '../wire';
import type { Room } from '../workspaces/rooms';
import type { TurnRow } from './turnRows';

/** A stored message with its position in the room, counted from 1. */
export interface RoomMessage extends MessageRecord {
  /**
   * Depends on the rows present: if an earlier message were removed, all later ones would move
   * down by one.
   */
  position: number;
}

interface Row {
  record: string;
  place: number;
}

const translateCard = (w: Workspace, card: CardRecord): CardRecord =>
  card.words ? { ...card, ...formatCard(w, card.words) } : card;

/** Texts that the engine wrote itself are translated for the reader. */
function parseMessage(w: Workspace, { record, place: position }: Row): RoomMessage {
  const message: MessageRecord = JSON.parse(record);
  const { wording, text, card, ownerAsked } = message;
  return {
    ...message,
    ...(card && { card: translateCard(w, card) }),
    ...(ownerAsked && { ownerAsked: { ...ownerAsked, card: translateCard(w, ownerAsked.card) } }),
    text: wording ? formatLine(w, wording) : text,
    position,
  };
}

/**
 * Counts the thread's rows up to this one, so `seq` values 4, 9 and 12 give the positions 1, 2 and
 * 3.
 */
const positionSql = `(SELECT COUNT(*) FROM messages AS before
  WHERE before.threadId = messages.threadId AND before.seq <= messages.seq)`;

/** Oldest first. */
export function listRoomMessages(
  w: Workspace,
  { threadId }: Room,
  limit: number,
  before = Number.POSITIVE_INFINITY,
): RoomMessage[] {
  const sql = 'SELECT COUNT(*) AS count FROM messages WHERE threadId = ?';
  const { db } = w;
  const count = db.first<{ count: number }>(sql, threadId)?.count ?? 0;
  // `before` is exclusive and may be fractional, as a reply without stored text lies at a half
  // position. With 50 messages, a limit of 10 and `before` 30.5, `last` is 30 and `first` 20: the
  // query skips the newest 20 rows and returns positions 30 down to 21.
  const last = Math.min(count, Math.ceil(before) - 1);
  const first = Math.max(0, last - limit);
  return db
    .all<{ record: string }>(
      'SELECT record FROM messages WHERE threadId = ? ORDER BY seq DESC LIMIT ? OFFSET ?',
      threadId,
      last - first,
      count - last,
    )
    .map(({ record }, index) => parseMessage(w, { record, place: last - index }))
    .reverse();
}

export function findRoomMessage(
  w: Workspace,
  { threadId }: Room,
  id: string,
): RoomMessage | undefined {
  const row = w.db.first<Row>(
    `SELECT record, ${positionSql} AS place FROM messages WHERE id = ? AND threadId = ?`,
    id,
    threadId,
  );
  return row && parseMessage(w, row);
}

/**
 * Without a row for `afterId` the lower bound is 0, otherwise only messages stored after that one
 * count.
 */
export const listTurnMessages = (
  w: Workspace,
  { threadId }: Room,
  { id, afterId }: Pick<TurnRow, 'id' | 'afterId'>,
): RoomMessage[] =>
  w.db
    .all<Row>(
      `SELECT record, ${positionSql} AS place FROM messages WHERE threadId = ? AND turnId = ?
        AND seq > IFNULL((SELECT seq FROM messages WHERE id = ?), 0) ORDER BY seq`,
      threadId,
      id,
      afterId,
    )
    .map((row) => parseMessage(w, row));
