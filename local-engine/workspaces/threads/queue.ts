import { newId } from '../../base/ids';
import { guestIdOf, type Workspace } from '../../context';
import type { AttachmentRecord } from '../../wire';
import { parseAttachments, withoutAttachmentTags } from './attachments';

/**
 * What a thread does after the running turn: answer a message or, with a `requestId`, act on a
 * decision of the user.
 */
export interface QueueItem {
  id: string;
  botId: string;
  threadId: string;
  state: 'waiting' | 'sent' | 'removed';
  sendId: string | null;
  requestId: string | null;
  text: string;
  replyToId: string | null;
  /** The author of the message, unless it is the owner of the workspace. */
  guestId: string | null;
}

export interface NewQueueItem {
  botId: string;
  threadId: string;
  text: string;
  sendId?: string;
  requestId?: string;
  replyToId?: string;
}

export function enqueue(w: Workspace, item: NewQueueItem): string {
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
    guestIdOf(w) ?? null,
  );
  publishQueues(w);
  return id;
}

export const findQueueItem = (w: Workspace, id: string): QueueItem | undefined =>
  w.db.first<QueueItem>('SELECT * FROM queue WHERE id = ? AND accountId = ?', id, w.accountId);

export const findQueueItemBySendId = (w: Workspace, sendId: string): QueueItem | undefined =>
  w.db.first<QueueItem>(
    'SELECT * FROM queue WHERE sendId = ? AND accountId = ?',
    sendId,
    w.accountId,
  );

/** Decisions come before messages, and older items before newer ones. */
export const findNextQueueItem = (w: Workspace, threadId: string): QueueItem | undefined =>
  w.db.first<QueueItem>(
    `SELECT * FROM queue WHERE accountId = ? AND threadId = ? AND state = 'waiting'
      ORDER BY requestId IS NULL, seq LIMIT 1`,
    w.accountId,
    threadId,
  );

export function closeQueueItem(w: Workspace, id: string, state: 'sent' | 'removed'): void {
  w.db.run('UPDATE queue SET state = ? WHERE id = ? AND accountId = ?', state, id, w.accountId);
  publishQueues(w);
}

/** Removes decisions that the bot has read meanwhile, so that they get no answer of their own. */
export const closeDecisions = (w: Workspace, threadId: string, messageIds: string[]): number =>
  w.db.run(
    `UPDATE queue SET state = 'sent' WHERE threadId = ? AND state = 'waiting' AND requestId IN
      (SELECT requests.id FROM requests JOIN json_each(?) ON value = messageId)`,
    threadId,
    JSON.stringify(messageIds),
  );

interface QueuedMessage {
  queueId: string;
  text: string;
  attachments: AttachmentRecord[];
  replyToId?: string;
}

/** Returns the queued messages by thread. */
export function describeQueues(w: Workspace): Record<string, QueuedMessage[]> {
  const queues: Record<string, QueuedMessage[]> = {};
  const rows = w.db.all<QueueItem>(
    `SELECT * FROM queue WHERE accountId = ? AND state = 'waiting' AND requestId IS NULL
      ORDER BY seq`,
    w.accountId,
  );
  for (const { id: queueId, threadId, text, replyToId } of rows) {
    const queue = queues[threadId] ?? [];
    const attachments = parseAttachments(w, text);
    queue.push({
      queueId,
      text: withoutAttachmentTags(text),
      attachments,
      ...(replyToId && { replyToId }),
    });
    queues[threadId] = queue;
  }
  return queues;
}

/** Each event contains all queues, so several changes in a row are sent as one event. */
function publishQueues(w: Workspace): void {
  w.db.afterCommit(() =>
    w.events.publishLatest(w.accountId, 'queues', () => ({
      kind: 'bot.queued',
      queues: describeQueues(w),
    })),
  );
}
