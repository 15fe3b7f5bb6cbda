import { newId } from '../../base/ids';
import type { Workspace } from '../../context';
import { isWorkingForOther } from '../bots/delegatedJobs';
import { requireThread } from './threads';

/**
 * How long a page may take to report that an answer is on screen. After that time the answer
 * appears in the inbox.
 */
export const SEEN_TIMEOUT = 5000;
/** A timer counts from the start of the current event loop step, so it can fire a little early. */
const TIMER_TOLERANCE = 100;

/**
 * SQL condition for rows that ask for nothing. They contain an answer, or a change that a bot has
 * made without asking. "CROSS JOIN" lets SQLite read a message only if it has a request.
 */
export const IS_ANSWER = `NOT EXISTS (
  SELECT 1 FROM requests CROSS JOIN messages asking ON asking.id = requests.messageId
    WHERE requests.messageId = inbox.messageId AND kind != 'owner'
      AND asking.record ->> '$.card.autoApplied' IS NOT 1)`;

/** Users do not watch a routine at work, so its answers appear in the inbox at once. */
const isRoutineThread = (w: Workspace, threadId: string) =>
  requireThread(w, threadId).settings.automation === true;

export const publishInbox = (w: Workspace) => w.events.publish(w.accountId, { kind: 'inbox' });

/**
 * Requests of a room's bots also appear in the personal inbox of each room admin. The pages there
 * do not get the events of the room, so they are notified separately.
 */
export function notifyRoomAdmins(w: Workspace): void {
  const sql = `SELECT person FROM members JOIN rooms ON rooms.id = home
    WHERE home = ? AND role IN ('owner', 'admin')`;
  for (const { person } of w.db.all<{ person: string }>(sql, w.accountId)) {
    w.events.publish(person, { kind: 'inbox' });
  }
}

/** Adds a message to the inbox of all members of the workspace. */
export function addInboxRow(w: Workspace, botId: string, threadId: string, messageId: string) {
  const inboxId = newId();
  w.db.run(
    `INSERT INTO inbox (id, accountId, botId, threadId, messageId, isDone)
      VALUES (?, ?, ?, ?, ?, 0)`,
    inboxId,
    w.accountId,
    botId,
    threadId,
    messageId,
  );
  w.db.run(
    `INSERT INTO unread (inboxId, accountId)
      SELECT ?, id FROM accounts
        WHERE id = ? OR id IN (SELECT person FROM members WHERE home = ?)`,
    inboxId,
    w.accountId,
    w.accountId,
  );
}

/** SQL condition for a reminder that somebody has not read yet. */
const IS_UNREAD_REMINDER = `EXISTS (
  SELECT 1 FROM unread CROSS JOIN messages ON messages.id = inbox.messageId
    WHERE inboxId = inbox.id AND messages.record ->> '$.automation' IS 1)`;

/**
 * Adds the last message of a turn to the inbox, in place of the thread's earlier answer. An
 * answer for another bot is not added.
 */
export function addAnswerToInbox(
  w: Workspace,
  botId: string,
  threadId: string,
  messageId: string,
): void {
  if (isWorkingForOther(w, threadId)) return;
  const isReplaced = `${IS_ANSWER} AND NOT ${IS_UNREAD_REMINDER}`;
  w.db.run(`DELETE FROM inbox WHERE threadId = ? AND ${isReplaced}`, threadId);
  addInboxRow(w, botId, threadId, messageId);
  if (isRoutineThread(w, threadId)) publishInbox(w);
  else publishUnlessSeen(w, messageId);
}

/**
 * Adds a reminder to the inbox, beside the answers and other reminders of its chat. The pages
 * announce it from there, so they learn of it at once.
 */
export function addReminderToInbox(
  w: Workspace,
  botId: string,
  threadId: string,
  messageId: string,
): void {
  addInboxRow(w, botId, threadId, messageId);
  publishInbox(w);
}

/** Notifies the pages of a new row, unless one of them soon reports that it shows the message. */
function publishUnlessSeen(w: Workspace, messageId: string): void {
  w.db.afterCommit(() => {
    setTimeout(() => {
      const sql = 'SELECT 1 FROM inbox WHERE messageId = ?';
      if (!w.shutdownSignal.aborted && w.db.first(sql, messageId)) publishInbox(w);
    }, SEEN_TIMEOUT + TIMER_TOLERANCE).unref();
  });
}

/**
 * Marks the answers of a thread as read for the person. An answer that was on screen when it
 * arrived leaves no row.
 */
export function markThreadSeen(w: Workspace, threadId: string): void {
  const answers = `SELECT inbox.id FROM inbox JOIN messages ON messages.id = messageId
    WHERE inbox.threadId = ? AND inbox.accountId = ? AND ${IS_ANSWER}`;
  w.db.transaction(() => {
    const hadReminder = w.db.first(
      `SELECT 1 FROM inbox WHERE threadId = ? AND accountId = ? AND ${IS_UNREAD_REMINDER}`,
      threadId,
      w.accountId,
    );
    const sql = `DELETE FROM unread WHERE accountId = ? AND inboxId IN (${answers})`;
    if (w.db.run(sql, w.person, threadId, w.accountId) === 0) return;
    const removedRows = w.db.run(
      `DELETE FROM inbox WHERE id IN (${answers} AND at > ?)
        AND id NOT IN (SELECT inboxId FROM unread)`,
      threadId,
      w.accountId,
      w.clock.now() - SEEN_TIMEOUT,
    );
    if (removedRows === 0 || hadReminder || isRoutineThread(w, threadId)) publishInbox(w);
  });
}
