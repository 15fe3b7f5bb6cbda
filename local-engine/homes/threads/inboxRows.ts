import { newId } from '../../base/ids';
import type { Workspace } from '../../context';
import { isWorkingForOther } from '../routines/jobs';
import { findThread } from './threads';

/** How long an answer waits for a page to say that it is on screen, before it is news. */
export const SHOWN_WITHIN = 5000;
/** A timer counts from the beginning of the work that starts it. */
const TIMER_IS_EARLY = 100;

/** A row that asks for nothing: it tells of an answer, or of what a bot has changed on its own. */
export const IS_ANSWER = `NOT EXISTS (
  SELECT 1 FROM requests JOIN messages asking ON asking.id = requests.messageId
    WHERE requests.messageId = inbox.messageId AND kind != 'owner'
      AND asking.record ->> '$.card.autoApplied' IS NOT 1)`;

/** Nobody has to sit before a routine while it works. */
const isRoutine = (w: Workspace, threadId: string) =>
  findThread(w, threadId).settings.automation === true;

export const tellOfInbox = (w: Workspace) => w.events.publish(w.accountId, { kind: 'inbox' });

/** Whoever looks after a room finds what its bots ask in the own inbox, whose pages hear nothing of
 * the room itself. */
export function tellRoomAdmins(w: Workspace): void {
  const sql = `SELECT person FROM members JOIN rooms ON rooms.id = home
    WHERE home = ? AND role IN ('owner', 'admin')`;
  for (const { person } of w.db.all<{ person: string }>(sql, w.accountId)) {
    w.events.publish(person, { kind: 'inbox' });
  }
}

/** Puts a message into the inbox of everybody who belongs to the home. */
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

/** Notes the last words of a turn: of each thread the newest ones wait in the inbox, unless a page
 * says in time that it shows them. What another bot waits for is no news for the user. */
export function noteAnswer(w: Workspace, botId: string, threadId: string, messageId: string): void {
  if (isWorkingForOther(w, threadId)) return;
  w.db.run(`DELETE FROM inbox WHERE threadId = ? AND ${IS_ANSWER}`, threadId);
  addInboxRow(w, botId, threadId, messageId);
  if (isRoutine(w, threadId)) {
    tellOfInbox(w);
    return;
  }
  w.db.afterCommit(() => {
    setTimeout(() => {
      const sql = 'SELECT 1 FROM inbox WHERE messageId = ?';
      if (!w.ending.aborted && w.db.first(sql, messageId)) tellOfInbox(w);
    }, SHOWN_WITHIN + TIMER_IS_EARLY).unref();
  });
}

/** The person has a thread before their eyes. An answer that was shown as it came leaves no row. */
export function markSeen(w: Workspace, threadId: string): void {
  const answers = `SELECT inbox.id FROM inbox JOIN messages ON messages.id = messageId
    WHERE inbox.threadId = ? AND inbox.accountId = ? AND ${IS_ANSWER}`;
  w.db.transaction(() => {
    const sql = `DELETE FROM unread WHERE accountId = ? AND inboxId IN (${answers})`;
    if (w.db.run(sql, w.person, threadId, w.accountId) === 0) return;
    const forgotten = w.db.run(
      `DELETE FROM inbox WHERE id IN (${answers} AND at > ?)
        AND id NOT IN (SELECT inboxId FROM unread)`,
      threadId,
      w.accountId,
      w.clock.now() - SHOWN_WITHIN,
    );
    if (forgotten === 0 || isRoutine(w, threadId)) tellOfInbox(w);
  });
}
