import { notFound } from '../../base/http/apiError';
import { newId } from '../../base/ids';
import { languageOf, translate } from '../../base/texts/language';
import { formatCard, formatMarkdown } from '../../base/texts/translatableText';
import { guestIdOf, type Workspace } from '../../context';
import { displayNameOf } from '../../people/displayNames';
import type { MessageParts, MessageRecord } from '../../wire';
import { translateSeedMessage } from '../seed/translateSeedTexts';
import { listShownFiles } from './attachments';
import { extendBranch, requireThread, setLeaf } from './threads';
import { addMessageRequest } from './userRequests';

interface MessageRow {
  seq: number;
  record: string;
}

const parseMessage = (row: MessageRow): MessageRecord => JSON.parse(row.record);

export interface NewMessage extends MessageParts {
  role: 'user' | 'bot';
  text: string;
  /** Default: the last message of the visible branch. */
  parentId?: string | null;
  /** Default: now. */
  at?: number;
}

/** Whether another person has written a user message, as in a shared conversation. */
export const isByOtherPerson = (
  { accountId }: Workspace,
  { role, authorId }: MessageRecord,
): boolean => role === 'user' && authorId !== undefined && authorId !== accountId;

export const getAuthorName = (w: Workspace, { from, authorId }: MessageRecord): string =>
  from?.name ?? (authorId && displayNameOf(w, authorId)) ?? translate(w, 'Owner');

/** Texts of the engine, above all those in cards, are translated for each reader. */
function translateMessage(w: Workspace, { wording, ...stored }: MessageRecord): MessageRecord {
  const message = wording ? { ...stored, text: formatMarkdown(w, wording) } : stored;
  if (!message.card) return message;
  const { words, ...card } = message.card;
  if (words) Object.assign(card, formatCard(w, words));
  if (card.allowKey) card.allowScope = w.callbacks.describeCardScope(w, card.allowKey, card);
  if (card.answered === 'Allow' && card.allowedFor && card.allowKey)
    Object.assign(card, w.callbacks.describeApproval(w, card, card.allowedFor));
  // The answer that the owner of a lent bot has given to the guest's request.
  if (card.lentCall && card.answeredText) card.answeredText = translate(w, card.answeredText);
  return { ...message, card };
}

/**
 * Removes the fields that only the model gets, and adds the author's name if another person has
 * written the message.
 */
export function toClientMessage(w: Workspace, stored: MessageRecord): MessageRecord {
  const {
    callsBehind: _,
    told: __,
    heardBy: ___,
    copyOf: ____,
    knownDeed: _____,
    firstAskedAt: ______,
    cardPicture,
    ...rest
  } = translateMessage(w, stored);
  const message = cardPicture ? { ...rest, attachments: listShownFiles(stored) } : rest;
  const from = isByOtherPerson(w, message) && { from: { name: getAuthorName(w, message) } };
  if (!message.call?.thought) return from ? { ...message, ...from } : message;
  const { thought, ...call } = message.call;
  return { ...message, call };
}

/** Whether the bot of the thread works without a model. */
const hasNoModel = ({ db }: Workspace, threadId: string): boolean =>
  db.first(
    `SELECT 1 FROM threads JOIN bots ON bots.id = threads.botId
      WHERE threads.id = ? AND bots.record ->> '$.modelSelection.instanceId' = 'practice'`,
    threadId,
  ) !== undefined;

/** Like `toClientMessage`, and also translates the messages of the welcome conversation. */
export const toThreadMessage = (
  w: Workspace,
  threadId: string,
  message: MessageRecord,
): MessageRecord =>
  translateSeedMessage(languageOf(w), toClientMessage(w, message), () => hasNoModel(w, threadId));

const findBotOfTurn = ({ db }: Workspace, turnId = ''): string | undefined =>
  db.first<{ botId: string }>('SELECT botId FROM turns WHERE id = ?', turnId)?.botId;

/** Stores a message at the end of the visible branch and sends it to all open pages. */
export function addMessage(w: Workspace, threadId: string, fields: NewMessage): MessageRecord {
  return w.db.transaction(() => {
    const thread = requireThread(w, threadId);
    const speaker = thread.botId ? undefined : findBotOfTurn(w, fields.turnId);
    const authorId = fields.role === 'user' ? guestIdOf(w) : speaker;
    const message: MessageRecord = {
      kind: 'text',
      ...fields,
      ...(authorId && { authorId }),
      id: newId(),
      at: fields.at ?? Math.max(w.clock.now(), thread.lastAt + 1),
      parentId: fields.parentId === undefined ? thread.leafId : fields.parentId,
    };
    storeMessage(w, threadId, message);
    extendBranch(w, threadId, message);
    setLeaf(w, threadId, message.id, message.at);
    w.db.run('UPDATE threads SET updatedAt = ? WHERE id = ?', message.at, threadId);
    addMessageRequest(w, speaker ?? thread.botId, threadId, message);
    w.events.publish(w.accountId, {
      kind: 'message',
      threadId,
      message: toClientMessage(w, message),
    });
    return message;
  });
}

export function storeMessage(w: Workspace, threadId: string, message: MessageRecord): void {
  w.db.run(
    `INSERT INTO messages (id, accountId, threadId, parentId, sendId, turnId, at, record)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
    message.id,
    w.accountId,
    threadId,
    message.parentId,
    message.sendId ?? null,
    message.turnId ?? null,
    message.at,
    JSON.stringify(message),
  );
  w.longTexts.start();
}

/** Updates a stored message and sends it to all open pages. */
export function changeMessage(
  w: Workspace,
  threadId: string,
  id: string,
  change: (message: MessageRecord) => Partial<MessageRecord>,
): MessageRecord {
  const stored = requireMessage(w, threadId, id);
  const message = { ...stored, ...change(stored) };
  w.db.run('UPDATE messages SET record = ? WHERE id = ?', JSON.stringify(message), id);
  w.longTexts.start();
  const clientMessage = toThreadMessage(w, threadId, message);
  // The event contains the text in one language. With `reread`, pages that use another language
  // request the message again.
  const assumeNoModel = () => true;
  const reread =
    message.card?.words !== undefined ||
    message.wording !== undefined ||
    translateSeedMessage('en', message, assumeNoModel).text !==
      translateSeedMessage('ru', message, assumeNoModel).text;
  const event = { kind: 'message.patch', threadId, message: clientMessage } as const;
  w.events.publish(w.accountId, reread ? { ...event, reread } : event);
  return clientMessage;
}

/** Stores what only models read at a message, so open pages do not hear of it. */
export function annotateMessage(
  w: Workspace,
  threadId: string,
  id: string,
  notes: Pick<MessageParts, 'told' | 'heardBy'>,
): void {
  const record = JSON.stringify({ ...requireMessage(w, threadId, id), ...notes });
  w.db.run('UPDATE messages SET record = ? WHERE id = ?', record, id);
}

export function findMessage(w: Workspace, threadId: string, id: string): MessageRecord | undefined {
  const row = w.db.first<MessageRow>(
    'SELECT seq, record FROM messages WHERE id = ? AND threadId = ? AND accountId = ?',
    id,
    threadId,
    w.accountId,
  );
  return row && parseMessage(row);
}

export function requireMessage(w: Workspace, threadId: string, id: string): MessageRecord {
  const message = findMessage(w, threadId, id);
  if (!message) throw notFound('message');
  return message;
}

export function findMessageBySendId(w: Workspace, sendId: string) {
  const row = w.db.first<MessageRow & { threadId: string }>(
    'SELECT seq, threadId, record FROM messages WHERE accountId = ? AND sendId = ?',
    w.accountId,
    sendId,
  );
  return row && { threadId: row.threadId, message: parseMessage(row) };
}

/**
 * Returns the latest messages of a thread, or the latest before the message with the id `before`,
 * oldest first.
 */
export function listMessages(w: Workspace, threadId: string, limit: number, before?: string) {
  const end = before
    ? w.db.first<{ seq: number }>(
        'SELECT seq FROM messages WHERE id = ? AND threadId = ? AND accountId = ?',
        before,
        threadId,
        w.accountId,
      )
    : { seq: Number.MAX_SAFE_INTEGER };
  if (!end) throw notFound('message');
  const rows = w.db.all<MessageRow>(
    `SELECT seq, record FROM messages WHERE threadId = ? AND accountId = ? AND seq < ?
      ORDER BY seq DESC LIMIT ?`,
    threadId,
    w.accountId,
    end.seq,
    limit + 1,
  );
  return {
    messages: rows
      .slice(0, limit)
      .reverse()
      .map((row) => toThreadMessage(w, threadId, parseMessage(row))),
    hasMore: rows.length > limit,
  };
}

/** Returns the last message of the newest branch below a message. */
export function findNewestLeaf(w: Workspace, threadId: string, id: string): string {
  const rows = w.db.all<{ id: string; parentId: string | null }>(
    'SELECT id, parentId FROM messages WHERE threadId = ? AND accountId = ? ORDER BY at, seq',
    threadId,
    w.accountId,
  );
  const newestChild = new Map(rows.map((row) => [row.parentId, row.id]));
  let leaf = id;
  for (let next = newestChild.get(leaf); next; next = newestChild.get(next)) leaf = next;
  return leaf;
}

/** Returns the ids of all messages of a branch, from the first one to the given one. */
export function listIdsTo(w: Workspace, threadId: string, id: string): string[] {
  const rows = w.db.all<{ id: string; parentId: string | null }>(
    'SELECT id, parentId FROM messages WHERE threadId = ? AND accountId = ?',
    threadId,
    w.accountId,
  );
  const parents = new Map(rows.map((row) => [row.id, row.parentId]));
  if (!parents.has(id)) throw notFound('message');
  const path: string[] = [];
  for (let next: string | null = id; next; next = parents.get(next) ?? null) path.push(next);
  return path.reverse();
}

/** Returns all messages of a branch, from the first one to the given one. */
export function listMessagesTo(w: Workspace, threadId: string, id: string): MessageRecord[] {
  const path: MessageRecord[] = [];
  for (let next: string | null = id; next !== null; ) {
    const message = requireMessage(w, threadId, next);
    path.push(message);
    next = message.parentId;
  }
  return path.reverse();
}
