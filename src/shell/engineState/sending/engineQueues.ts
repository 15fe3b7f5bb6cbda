/*
 * Turns the queues reported by the engine into typed follow-ups, and fills in details that a later
 * report lacks. The input is treated as unknown, so unfit entries are skipped and do not spoil the
 * rest of their thread.
 */
import { parseAttachmentTags } from '../../../engine/attachmentTags';
import { asRecord, collect, nonEmptyText } from '../../../engine/records/coerce';
import type { Attachment } from '../../../engine/records/types';
import type { QueuedFollowUp } from '../types';

export type EngineQueues = Record<string, QueuedFollowUp[]>;

function readAttachment(value: unknown): Attachment | null {
  const { kind, name, path, mime } = asRecord(value);
  if (kind !== 'file' && kind !== 'image') return null;
  if (typeof name !== 'string' || typeof path !== 'string') return null;
  return { kind, name, path, ...(typeof mime === 'string' && { mime }) };
}

/** Parses the follow-ups that are queued in the engine, by thread. */
export function normalizeEngineQueues(
  value: unknown,
  botOfThread: (threadId: string) => string | undefined,
): EngineQueues {
  const queues: EngineQueues = {};
  for (const [threadId, list] of Object.entries(asRecord(value))) {
    if (!Array.isArray(list)) continue;
    // Items of a thread without a known bot are kept, with an empty bot id.
    const botId = botOfThread(threadId) ?? '';
    const items = collect(list, (entry): QueuedFollowUp | null => {
      const raw = asRecord(entry);
      const queueId = nonEmptyText(raw.queueId);
      // Without a queue id the item could be neither steered nor cancelled, so it is dropped.
      if (!queueId) return null;
      const why = nonEmptyText(raw.why);
      const replyToId = nonEmptyText(raw.replyToId);
      const { text, attachments: tagged } = parseAttachmentTags(raw.text);
      const listed = collect(raw.attachments, readAttachment);
      // Attachments listed in the entry win; those parsed from tags in the text count only if the
      // list yields none.
      const attachments = listed.length > 0 ? listed : tagged;
      return {
        queueId,
        text,
        threadId,
        botId,
        where: 'engine',
        ...(why && { why }),
        ...(replyToId && { replyToId }),
        ...(attachments.length > 0 && { attachments }),
      };
    });
    // A thread without valid items gets no key at all.
    if (items.length > 0) queues[threadId] = items;
  }
  return queues;
}

/**
 * Copies attachments and reply ids from the current queues, because the engine may leave them
 * out.
 */
export function keepQueuedAttachments(current: EngineQueues, next: EngineQueues): EngineQueues {
  const known = new Map<string, Pick<QueuedFollowUp, 'attachments' | 'replyToId'>>();
  for (const { queueId, attachments, replyToId } of Object.values(current).flat()) {
    const kept = { ...(attachments && { attachments }), ...(replyToId && { replyToId }) };
    if (attachments || replyToId) known.set(queueId, kept);
  }
  if (known.size === 0) return next;
  // The item is spread last, so its own values win and the known ones only fill gaps. If q1 was
  // known with reply id "m" and arrives without one, it gets "m" back.
  const complete = (item: QueuedFollowUp) => ({ ...known.get(item.queueId), ...item });
  return Object.fromEntries(
    Object.entries(next).map(([threadId, items]) => [threadId, items.map(complete)]),
  );
}
