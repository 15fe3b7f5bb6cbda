import { notFound } from '../../base/http/apiError';
import type { Workspace } from '../../context';
import type { MessageRecord } from '../../wire';
import { requireBot } from '../bots/bots';
import { findReminder } from '../routines/postReminder';
import { IS_ANSWER, publishInbox, SEEN_TIMEOUT } from './inboxRows';
import { toClientMessage } from './messages';

interface InboxRow {
  id: string;
  seq: number;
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

/** An answer is open until the person has read it, and a request until it is marked as done. */
const IS_OPEN = 'isDone = 0 AND (isUnread OR NOT isAnswer)';

/**
 * Selects the latest inbox rows that the person sees. An answer disappears when its thread is
 * archived. A new answer is hidden while a page may still report that it is on screen, unless a
 * routine gave it or it is a reminder. `CASE` makes SQLite check the condition first, because
 * finding the thread of every row takes much longer.
 */
const selectRows = (condition: string) => `SELECT *, ${IS_OPEN} AS isOpen
  FROM (SELECT inbox.*, isDone = 0 AND inboxId IS NOT NULL AS isUnread, ${IS_ANSWER} AS isAnswer
    FROM inbox LEFT JOIN unread ON inboxId = inbox.id AND unread.accountId = ?
    WHERE inbox.accountId = ?) inboxed
  WHERE CASE WHEN ${condition} THEN NOT isAnswer OR EXISTS (
    SELECT 1 FROM threads JOIN messages ON messages.id = messageId
      WHERE threads.id = inboxed.threadId AND archivedAt IS NULL
        AND (at <= ? OR threads.record ->> '$.automation' IS 1
          OR messages.record ->> '$.automation' IS 1)) END
  ORDER BY seq DESC LIMIT ?`;

const getQueryValues = (w: Workspace, limit = MAX_ROWS) => [
  w.person,
  w.accountId,
  w.clock.now() - SEEN_TIMEOUT,
  limit,
];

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

/**
 * Returns what the pages announce to the person. The question of a reminder is listed under its
 * run, and the reminder stands in the chat from which it comes.
 */
function describeReminder(w: Workspace, row: InboxRow, message: MessageRecord) {
  const { threadId, isUnread, isAnswer } = row;
  if (!isUnread || (isAnswer && !message.runThreadId)) return undefined;
  const reminder = isAnswer ? { threadId, message } : findReminder(w, threadId);
  if (!reminder) return undefined;
  const { text, attachments = [] } = toClientMessage(w, reminder.message);
  const words = text.slice(0, MAX_ANSWER_LENGTH) || attachments[0]?.name;
  return { threadId: reminder.threadId, messageId: reminder.message.id, text: words };
}

/**
 * Returns what waits for a yes or no, by inbox row: a guest's request for access, or an action of a
 * bot, which does not continue without an answer.
 */
function findOpenApprovals(w: Workspace): Map<string, 'access' | 'approval'> {
  const rows = w.db.all<{ id: string; kind: string }>(
    `SELECT inbox.id, kind FROM inbox
      JOIN requests ON requests.messageId = inbox.messageId
      JOIN threads ON threads.id = inbox.threadId JOIN bots ON bots.id = inbox.botId
    WHERE inbox.accountId = ? AND state = 'open' AND kind IN ('access', 'permission', 'mutation')
      AND archivedAt IS NULL AND bots.record ->> '$.hidden' IS NOT 1`,
    w.accountId,
  );
  return new Map(rows.map(({ id, kind }) => [id, kind === 'access' ? kind : 'approval']));
}

/** Returns open and done entries. */
export function listInbox(w: Workspace) {
  const approvals = findOpenApprovals(w);
  const find = (condition: string, limit: number) =>
    w.db.all<InboxRow>(
      `SELECT found.*, record FROM (${selectRows(condition)}) found
        JOIN messages ON messages.id = messageId`,
      ...getQueryValues(w, limit),
    );
  const open = find(IS_OPEN, MAX_ROWS);
  // Open rows come first, so that the limit cuts off only old ones.
  const done = find(`NOT (${IS_OPEN})`, MAX_ROWS - open.length);
  const rows = [...open, ...done].toSorted((one, other) => other.seq - one.seq);
  return rows.map((row) => {
    const { id, botId, threadId, isUnread, isAnswer, isOpen, record } = row;
    const message: MessageRecord = JSON.parse(record);
    return {
      ...(isAnswer ? describeAnswer : describeRequest)(w, row, message),
      id,
      kind: isAnswer ? 'answer' : 'message',
      unread: isUnread === 1,
      tab: isOpen ? 'inbox' : 'done',
      origin: { botId, threadId, messageId: message.id },
      reminder: describeReminder(w, row, message),
      waitsFor: approvals.get(id),
    };
  });
}

/** Counts only the rows that `listInbox` returns. */
export const countUnread = (w: Workspace): number =>
  w.db.first<{ count: number }>(
    `SELECT COUNT(*) AS count FROM (${selectRows(IS_OPEN)}) WHERE isUnread`,
    ...getQueryValues(w),
  )?.count ?? 0;

/** An action that waits for approval cannot be marked as done, only as read. */
export function markInbox(w: Workspace, id: string, wanted: 'read' | 'unread' | 'done'): void {
  const isHeldUp = findOpenApprovals(w).get(id) === 'approval';
  const mark = wanted === 'done' && isHeldUp ? 'read' : wanted;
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
