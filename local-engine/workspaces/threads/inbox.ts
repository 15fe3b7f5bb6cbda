import { notFound } from '../../base/http/apiError';
import type { Workspace } from '../../context';
import type { MessageRecord } from '../../wire';
import { requireBot } from '../bots/bots';
import { IS_ANSWER, publishInbox, SEEN_TIMEOUT } from './inboxRows';
import { toClientMessage } from './messages';

interface InboxRow {
  id: string;
  botId: string;
  threadId: string;
  isUnread: number;
  isAnswer: number;
  isOpen: number;
  record: string;
}

const MAX_ROWS = 300;
/** In characters. A row shows no more. */
const MAX_ANSWER_LENGTH = 600;
const MAX_REQUEST_LENGTH = 1500;

/**
 * The inbox rows that the person sees. An answer is done when it was read or its thread was
 * archived. A new answer is hidden while a page may still report that it is on screen, unless a
 * routine gave it. Open rows come first, so that the limit cuts off only old ones.
 */
const visibleRows = `SELECT id, seq, botId, threadId, messageId, isUnread, isAnswer,
    isDone = 0 AND (isUnread OR NOT isAnswer) AS isOpen
  FROM (SELECT inbox.*, isDone = 0 AND inboxId IS NOT NULL AS isUnread, ${IS_ANSWER} AS isAnswer
    FROM inbox LEFT JOIN unread ON inboxId = inbox.id AND unread.accountId = ?
    WHERE inbox.accountId = ?) inboxed
  WHERE NOT isAnswer OR EXISTS (
    SELECT 1 FROM threads JOIN messages ON messages.id = messageId
      WHERE threads.id = inboxed.threadId AND archivedAt IS NULL
        AND (at <= ? OR threads.record ->> '$.automation' IS 1))
  ORDER BY isOpen DESC, seq DESC LIMIT ${MAX_ROWS}`;

const getQueryValues = (w: Workspace) => [w.person, w.accountId, w.clock.now() - SEEN_TIMEOUT];

function describeAnswer(w: Workspace, { botId, threadId }: InboxRow, message: MessageRecord) {
  const { id, text, at } = toClientMessage(w, message);
  const bot = requireBot(w, botId);
  const sql = 'SELECT title FROM threads WHERE id = ?';
  const title =
    bot.threadId === threadId
      ? bot.settings.name
      : w.db.first<{ title: string }>(sql, threadId)?.title;
  return { id, text: text.slice(0, MAX_ANSWER_LENGTH), at, title };
}

/** The title is that of the card. A request without a card shows the name of its bot instead. */
function describeRequest(w: Workspace, { botId }: InboxRow, stored: MessageRecord) {
  const { call: _, ...message } = toClientMessage(w, stored);
  const { card } = message;
  if (!card) return { ...message, from: { name: requireBot(w, botId).settings.name } };
  const subtitle = card.subtitle?.slice(0, MAX_REQUEST_LENGTH);
  return { ...message, title: card.title, card: { ...card, subtitle } };
}

/** Inbox rows of guests' requests for access that are not answered yet. */
const openAccessRequests = `SELECT inbox.id FROM inbox
    JOIN requests ON requests.messageId = inbox.messageId
    JOIN threads ON threads.id = inbox.threadId JOIN bots ON bots.id = inbox.botId
  WHERE inbox.accountId = ? AND state = 'open' AND kind = 'access'
    AND archivedAt IS NULL AND bots.record ->> '$.hidden' IS NOT 1`;

/** Returns open and done entries. */
export function listInbox(w: Workspace) {
  const waiting = new Set(
    w.db.all<{ id: string }>(openAccessRequests, w.accountId).map(({ id }) => id),
  );
  const found = w.db.all<InboxRow>(
    `SELECT found.*, record FROM (${visibleRows}) found JOIN messages ON messages.id = messageId
      ORDER BY found.seq DESC`,
    ...getQueryValues(w),
  );
  return found.map((row) => {
    const { id, botId, threadId, isUnread, isAnswer, isOpen, record } = row;
    const message: MessageRecord = JSON.parse(record);
    return {
      ...(isAnswer ? describeAnswer : describeRequest)(w, row, message),
      id,
      kind: isAnswer ? 'answer' : 'message',
      unread: isUnread === 1,
      tab: isOpen ? 'inbox' : 'done',
      origin: { botId, threadId, messageId: message.id },
      ...(waiting.has(id) && { waitsFor: 'access' }),
    };
  });
}

/** Counts only the rows that `listInbox` returns. */
export const countUnread = (w: Workspace): number =>
  w.db.first<{ count: number }>(
    `SELECT COUNT(*) AS count FROM (${visibleRows}) WHERE isUnread`,
    ...getQueryValues(w),
  )?.count ?? 0;

export function markInbox(w: Workspace, id: string, mark: 'read' | 'unread' | 'done'): void {
  // An answer is done for each person separately, when that person has read it.
  const sql = `UPDATE inbox SET isDone = CASE ?
      WHEN 'unread' THEN 0 WHEN 'done' THEN NOT (${IS_ANSWER}) ELSE isDone END
    WHERE id = ? AND accountId = ?`;
  w.db.transaction(() => {
    if (w.db.run(sql, mark, id, w.accountId) === 0) throw notFound('inbox_item');
    const change =
      mark === 'unread'
        ? 'INSERT OR IGNORE INTO unread (inboxId, accountId) VALUES (?, ?)'
        : 'DELETE FROM unread WHERE inboxId = ? AND accountId = ?';
    w.db.run(change, id, w.person);
    publishInbox(w);
  });
}

export function markAllRead(w: Workspace): void {
  const sql = `DELETE FROM unread
    WHERE accountId = ? AND inboxId IN (SELECT id FROM inbox WHERE accountId = ?)`;
  w.db.transaction(() => {
    if (w.db.run(sql, w.person, w.accountId) > 0) publishInbox(w);
  });
}
