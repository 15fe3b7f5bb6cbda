import { notFound } from '../../base/http/refusal';
import { newId } from '../../base/ids';
import { languageOf, phrase } from '../../base/words/language';
import { sayCard, sayLine } from '../../base/words/wording';
import { guestIn, type Workspace } from '../../context';
import { knownNameOf } from '../../people/names';
import type { MessageParts, MessageRecord } from '../../wire';
import { sayMessage } from '../seed/sayFirst';
import { noteRequest } from './requests';
import { findThread, growBranch, moveLeaf } from './threads';

interface MessageRow {
  seq: number;
  record: string;
}

const readMessage = (row: MessageRow): MessageRecord => JSON.parse(row.record);

export interface NewMessage extends MessageParts {
  role: 'user' | 'bot';
  text: string;
  /** Absent: the end of the branch being shown. */
  parentId?: string | null;
  /** Absent: now. */
  at?: number;
}

/** Whether the words of a question came with a conversation that somebody else has shared. */
export const isByOther = ({ accountId }: Workspace, { role, authorId }: MessageRecord): boolean =>
  role === 'user' && authorId !== undefined && authorId !== accountId;

export const authorOf = (w: Workspace, { from, authorId }: MessageRecord): string =>
  from?.name ?? (authorId && knownNameOf(w, authorId)) ?? phrase(w, 'Owner');

/** What the engine itself says, above all in a card, is in the language of its reader. */
function inReadersWords(w: Workspace, { wording, ...stored }: MessageRecord): MessageRecord {
  const message = wording ? { ...stored, text: sayLine(w, wording) } : stored;
  if (!message.card) return message;
  const { words, ...card } = message.card;
  if (words) Object.assign(card, sayCard(w, words));
  if (card.allowKey) card.allowScope = w.upstairs.sayScope(w, card.allowKey);
  if (card.answered === 'Allow' && card.allowedFor && card.allowKey)
    Object.assign(card, w.upstairs.sayYes(w, card, card.allowedFor));
  // What the owner of a lent bot has answered.
  if (card.lentCall && card.answeredText) card.answeredText = phrase(w, card.answeredText);
  return { ...message, card };
}

/** A message without what only its model reads, and with the name of whoever else wrote it. */
export function forPage(w: Workspace, stored: MessageRecord): MessageRecord {
  const { callsBehind: _, ...message } = inReadersWords(w, stored);
  const from = isByOther(w, message) && { from: { name: authorOf(w, message) } };
  if (!message.call?.thought) return from ? { ...message, ...from } : message;
  const { thought, ...call } = message.call;
  return { ...message, call };
}

/** Whether the bot of a thread has no model. */
const practisesIn = ({ db }: Workspace, threadId: string): boolean =>
  db.first(
    `SELECT 1 FROM threads JOIN bots ON bots.id = threads.botId
      WHERE threads.id = ? AND bots.record ->> '$.modelSelection.instanceId' = 'practice'`,
    threadId,
  ) !== undefined;

/** A message as its reader finds it in the chat. */
export const inWordsOf = (w: Workspace, threadId: string, message: MessageRecord): MessageRecord =>
  sayMessage(languageOf(w), forPage(w, message), () => practisesIn(w, threadId));

const botOfTurn = ({ db }: Workspace, turnId = ''): string | undefined =>
  db.first<{ botId: string }>('SELECT botId FROM turns WHERE id = ?', turnId)?.botId;

/** Stores a message at the end of the branch being shown and tells every open page. */
export function addMessage(w: Workspace, threadId: string, fields: NewMessage): MessageRecord {
  return w.db.transaction(() => {
    const thread = findThread(w, threadId);
    const speaker = thread.botId ? undefined : botOfTurn(w, fields.turnId);
    const authorId = fields.role === 'user' ? guestIn(w) : speaker;
    const message: MessageRecord = {
      kind: 'text',
      ...fields,
      ...(authorId && { authorId }),
      id: newId(),
      at: fields.at ?? Math.max(w.clock.now(), thread.lastAt + 1),
      parentId: fields.parentId === undefined ? thread.leafId : fields.parentId,
    };
    storeMessage(w, threadId, message);
    growBranch(w, threadId, message);
    moveLeaf(w, threadId, message.id, message.at);
    w.db.run('UPDATE threads SET updatedAt = ? WHERE id = ?', message.at, threadId);
    noteRequest(w, speaker ?? thread.botId, threadId, message);
    w.events.publish(w.accountId, { kind: 'message', threadId, message: forPage(w, message) });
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
}

/** Changes what a stored message carries and tells every open page. */
export function changeMessage(
  w: Workspace,
  threadId: string,
  id: string,
  change: (message: MessageRecord) => Partial<MessageRecord>,
): MessageRecord {
  const stored = findMessage(w, threadId, id);
  const message = { ...stored, ...change(stored) };
  w.db.run('UPDATE messages SET record = ? WHERE id = ?', JSON.stringify(message), id);
  const shown = inWordsOf(w, threadId, message);
  // Another page may read these words in another language.
  const practises = () => true;
  const reread =
    message.card?.words !== undefined ||
    message.wording !== undefined ||
    sayMessage('en', message, practises).text !== sayMessage('ru', message, practises).text;
  const frame = { kind: 'message.patch', threadId, message: shown } as const;
  w.events.publish(w.accountId, reread ? { ...frame, reread } : frame);
  return shown;
}

/** Undefined for an id that the engine has never given, or of another thread. */
export function lookUpMessage(
  w: Workspace,
  threadId: string,
  id: string,
): MessageRecord | undefined {
  const row = w.db.first<MessageRow>(
    'SELECT seq, record FROM messages WHERE id = ? AND threadId = ? AND accountId = ?',
    id,
    threadId,
    w.accountId,
  );
  return row && readMessage(row);
}

export function findMessage(w: Workspace, threadId: string, id: string): MessageRecord {
  const message = lookUpMessage(w, threadId, id);
  if (!message) throw notFound('message');
  return message;
}

export function findMessageBySend(w: Workspace, sendId: string) {
  const row = w.db.first<MessageRow & { threadId: string }>(
    'SELECT seq, threadId, record FROM messages WHERE accountId = ? AND sendId = ?',
    w.accountId,
    sendId,
  );
  return row && { threadId: row.threadId, message: readMessage(row) };
}

/** The latest messages of a thread, or the latest before the one with the given id; oldest first. */
export function pageOfMessages(w: Workspace, threadId: string, limit: number, before?: string) {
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
      .map((row) => inWordsOf(w, threadId, readMessage(row))),
    hasMore: rows.length > limit,
  };
}

/** The end of the newest branch below a message. */
export function newestLeafBelow(w: Workspace, threadId: string, id: string): string {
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

/** The ids of the messages from the first one down to the given one. */
export function idsTo(w: Workspace, threadId: string, id: string): string[] {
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

/** The messages from the first one down to the given one. */
export function pathTo(w: Workspace, threadId: string, id: string): MessageRecord[] {
  const path: MessageRecord[] = [];
  for (let next: string | null = id; next !== null; ) {
    const message = findMessage(w, threadId, next);
    path.push(message);
    next = message.parentId;
  }
  return path.reverse();
}
