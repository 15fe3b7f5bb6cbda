import { newId } from '../../base/ids';
import { guestIn, type Workspace } from '../../context';
import type { AttachmentRecord } from '../../wire';
import { attachmentsIn, withoutTags } from './attachments';

/** What a thread does next: a message that waits behind the running turn, or, with a `requestId`,
 * a decision that the bot has yet to act on. */
export interface Waiting {
  id: string;
  botId: string;
  threadId: string;
  state: 'waiting' | 'sent' | 'removed';
  sendId: string | null;
  requestId: string | null;
  text: string;
  replyToId: string | null;
  /** Who has written it, if it was not the owner of the home. */
  guestId: string | null;
}

export interface NewWaiting {
  botId: string;
  threadId: string;
  text: string;
  sendId?: string;
  requestId?: string;
  replyToId?: string;
}

export function enqueue(w: Workspace, item: NewWaiting): string {
  const id = newId();
  w.db.run(
    `INSERT INTO queue
      (id, accountId, botId, threadId, state, sendId, requestId, text, replyToId, guestId)
      VALUES (?, ?, ?, ?, 'waiting', ?, ?, ?, ?, ?)`,
    id,
    w.accountId,
    item.botId,
    item.threadId,
    item.sendId ?? null,
    item.requestId ?? null,
    item.text,
    item.replyToId ?? null,
    guestIn(w) ?? null,
  );
  publishQueues(w);
  return id;
}

export const findWaiting = (w: Workspace, id: string): Waiting | undefined =>
  w.db.first<Waiting>('SELECT * FROM queue WHERE id = ? AND accountId = ?', id, w.accountId);

export const findWaitingBySend = (w: Workspace, sendId: string): Waiting | undefined =>
  w.db.first<Waiting>(
    'SELECT * FROM queue WHERE sendId = ? AND accountId = ?',
    sendId,
    w.accountId,
  );

/** Decisions come before messages, and each kind in its order. */
export const nextWaiting = (w: Workspace, threadId: string): Waiting | undefined =>
  w.db.first<Waiting>(
    `SELECT * FROM queue WHERE accountId = ? AND threadId = ? AND state = 'waiting'
      ORDER BY requestId IS NULL, seq LIMIT 1`,
    w.accountId,
    threadId,
  );

export function leaveQueue(w: Workspace, id: string, state: 'sent' | 'removed'): void {
  w.db.run('UPDATE queue SET state = ? WHERE id = ? AND accountId = ?', state, id, w.accountId);
  publishQueues(w);
}

interface WaitingMessage {
  queueId: string;
  text: string;
  attachments: AttachmentRecord[];
  replyToId?: string;
}

/** The messages that wait, by thread. */
export function describeQueues(w: Workspace): Record<string, WaitingMessage[]> {
  const queues: Record<string, WaitingMessage[]> = {};
  const rows = w.db.all<Waiting>(
    `SELECT * FROM queue WHERE accountId = ? AND state = 'waiting' AND requestId IS NULL
      ORDER BY seq`,
    w.accountId,
  );
  for (const { id: queueId, threadId, text, replyToId } of rows) {
    const queue = queues[threadId] ?? [];
    const attachments = attachmentsIn(w, text);
    queue.push({
      queueId,
      text: withoutTags(text),
      attachments,
      ...(replyToId && { replyToId }),
    });
    queues[threadId] = queue;
  }
  return queues;
}

/** A frame tells all queues, so a burst of changes is told as one. */
function publishQueues(w: Workspace): void {
  w.db.afterCommit(() =>
    w.events.publishLatest(w.accountId, 'queues', () => ({
      kind: 'bot.queued',
      queues: describeQueues(w),
    })),
  );
}
