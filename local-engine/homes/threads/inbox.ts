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
    `SELECT inbox.id, inbox.botId, inbox.threadId, isDone, messages.record,
        inboxId IS NOT NULL AS isUnread
      FROM inbox JOIN messages ON messages.id = inbox.messageId
      LEFT JOIN unread ON inboxId = inbox.id AND unread.accountId = ?
      WHERE inbox.accountId = ? ORDER BY inbox.seq DESC LIMIT ?`,
    w.person,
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
  const sql = `SELECT COUNT(*) AS count FROM unread JOIN inbox ON inbox.id = inboxId
    WHERE unread.accountId = ? AND inbox.accountId = ?`;
  return w.db.first<{ count: number }>(sql, w.person, w.accountId)?.count ?? 0;
}

export function markInbox(w: Workspace, id: string, mark: 'read' | 'unread' | 'done'): void {
  const sql = 'UPDATE inbox SET isDone = MAX(isDone, ?) WHERE id = ? AND accountId = ?';
  w.db.transaction(() => {
    if (w.db.run(sql, Number(mark === 'done'), id, w.accountId) === 0) throw notFound('inbox_item');
    const change =
      mark === 'unread'
        ? 'INSERT OR IGNORE INTO unread (inboxId, accountId) VALUES (?, ?)'
        : 'DELETE FROM unread WHERE inboxId = ? AND accountId = ?';
    w.db.run(change, id, w.person);
  });
}

export function markAllRead(w: Workspace): void {
  const sql = `DELETE FROM unread
    WHERE accountId = ? AND inboxId IN (SELECT id FROM inbox WHERE accountId = ?)`;
  w.db.run(sql, w.person, w.accountId);
}
