import { notFound } from '../../base/http/refusal';
import type { Workspace } from '../../context';
import type { MessageRecord } from '../../wire';
import { findBot } from '../bots/bots';

interface InboxRow {
  id: string;
  botId: string;
  threadId: string;
  isUnread: number;
  isDone: number;
  record: string;
}

const MAX_ROWS = 300;

/** What waits for the user, and what did, the newest first. */
export function listInbox(w: Workspace) {
  const rows = w.db.all<InboxRow>(
    `SELECT inbox.id, inbox.botId, inbox.threadId, isUnread, isDone, messages.record FROM inbox
      JOIN messages ON messages.id = inbox.messageId
      WHERE inbox.accountId = ? ORDER BY inbox.seq DESC LIMIT ?`,
    w.accountId,
    MAX_ROWS,
  );
  return rows.map(({ id, botId, threadId, isUnread, isDone, record }) => {
    const message: MessageRecord = JSON.parse(record);
    return {
      ...message,
      id,
      kind: 'message',
      // A row is called by what it asks; one that asks in its text, by who asks.
      ...(message.card
        ? { title: message.card.title }
        : { from: { name: findBot(w, botId).settings.name } }),
      unread: isUnread === 1,
      tab: isDone === 1 ? 'done' : 'inbox',
      origin: { botId, threadId, messageId: message.id },
    };
  });
}

export function countUnread(w: Workspace): number {
  const sql = 'SELECT COUNT(*) AS count FROM inbox WHERE accountId = ? AND isUnread = 1';
  return w.db.first<{ count: number }>(sql, w.accountId)?.count ?? 0;
}

export function markInbox(w: Workspace, id: string, mark: 'read' | 'unread' | 'done'): void {
  const sql = `UPDATE inbox SET isUnread = ?, isDone = CASE WHEN ? THEN 1 ELSE isDone END
    WHERE id = ? AND accountId = ?`;
  const changed = w.db.run(
    sql,
    Number(mark === 'unread'),
    Number(mark === 'done'),
    id,
    w.accountId,
  );
  if (changed === 0) throw notFound('inbox_item');
}

export function markAllRead(w: Workspace): void {
  w.db.run('UPDATE inbox SET isUnread = 0 WHERE accountId = ?', w.accountId);
}
