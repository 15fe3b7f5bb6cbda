import { notFound } from '../../base/http/refusal';
import type { Workspace } from '../../context';
import type { MessageRecord } from '../../wire';
import { findBot } from '../bots/bots';
import { IS_ANSWER, SHOWN_WITHIN, tellOfInbox } from './inboxRows';
import { forPage } from './messages';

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
/** As much of an answer as a row can show. */
const MAX_ANSWER = 600;

/** The rows as the person finds them. An answer is done with once it was read or its thread was put
 * away; a new one may still turn out to be on screen, unless a routine gave it. What is open comes
 * first, so that no number of old rows hides it. */
const rows = `SELECT id, seq, botId, threadId, messageId, isUnread, isAnswer,
    isDone = 0 AND (isUnread OR NOT isAnswer) AS isOpen
  FROM (SELECT inbox.*, isDone = 0 AND inboxId IS NOT NULL AS isUnread, ${IS_ANSWER} AS isAnswer
    FROM inbox LEFT JOIN unread ON inboxId = inbox.id AND unread.accountId = ?
    WHERE inbox.accountId = ?) inboxed
  WHERE NOT isAnswer OR EXISTS (
    SELECT 1 FROM threads JOIN messages ON messages.id = messageId
      WHERE threads.id = inboxed.threadId AND archivedAt IS NULL
        AND (at <= ? OR threads.record ->> '$.automation' IS 1))
  ORDER BY isOpen DESC, seq DESC LIMIT ${MAX_ROWS}`;

const valuesOf = (w: Workspace) => [w.person, w.accountId, w.clock.now() - SHOWN_WITHIN];

function describeAnswer(w: Workspace, { botId, threadId }: InboxRow, message: MessageRecord) {
  const { id, text, at } = forPage(w, message);
  const bot = findBot(w, botId);
  const sql = 'SELECT title FROM threads WHERE id = ?';
  const title =
    bot.threadId === threadId
      ? bot.settings.name
      : w.db.first<{ title: string }>(sql, threadId)?.title;
  return { id, text: text.slice(0, MAX_ANSWER), at, title };
}

/** A row is called by what it asks; one that asks in its text, by who asks. */
function describeRequest(w: Workspace, { botId }: InboxRow, stored: MessageRecord) {
  const message = forPage(w, stored);
  const { card } = message;
  return {
    ...message,
    ...(card ? { title: card.title } : { from: { name: findBot(w, botId).settings.name } }),
  };
}

/** Rows of guests who wish for more and have no answer yet. */
const wishes = `SELECT inbox.id FROM inbox
    JOIN requests ON requests.messageId = inbox.messageId
    JOIN threads ON threads.id = inbox.threadId JOIN bots ON bots.id = inbox.botId
  WHERE inbox.accountId = ? AND state = 'open' AND kind = 'access'
    AND archivedAt IS NULL AND bots.record ->> '$.hidden' IS NOT 1`;

/** What waits for the user, and what did. */
export function listInbox(w: Workspace) {
  const waiting = new Set(w.db.all<{ id: string }>(wishes, w.accountId).map(({ id }) => id));
  const found = w.db.all<InboxRow>(
    `SELECT found.*, record FROM (${rows}) found JOIN messages ON messages.id = messageId
      ORDER BY found.seq DESC`,
    ...valuesOf(w),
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

/** How many of the listed rows are unread. */
export const countUnread = (w: Workspace): number =>
  w.db.first<{ count: number }>(
    `SELECT COUNT(*) AS count FROM (${rows}) WHERE isUnread`,
    ...valuesOf(w),
  )?.count ?? 0;

export function markInbox(w: Workspace, id: string, mark: 'read' | 'unread' | 'done'): void {
  // An answer is done with for those who have read it, and for nobody else.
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
    tellOfInbox(w);
  });
}

export function markAllRead(w: Workspace): void {
  const sql = `DELETE FROM unread
    WHERE accountId = ? AND inboxId IN (SELECT id FROM inbox WHERE accountId = ?)`;
  w.db.transaction(() => {
    if (w.db.run(sql, w.person, w.accountId) > 0) tellOfInbox(w);
  });
}
