import type { SteerOutcome } from '../../../engine/endpoints/sending';
import { asRecord, collect, nonEmptyText } from '../../../engine/records/coerce';
import type { Attachment } from '../../../engine/records/types';
import type { QueuedFollowUp } from '../types';
import { readTaggedText } from './attachmentTags';

export type EngineQueues = Record<string, QueuedFollowUp[]>;

function readAttachment(value: unknown): Attachment | null {
  const { kind, name, path, mime } = asRecord(value);
  if (kind !== 'file' && kind !== 'image') return null;
  if (typeof name !== 'string' || typeof path !== 'string') return null;
  return { kind, name, path, ...(typeof mime === 'string' && { mime }) };
}

/** Reads the follow-ups that wait in the engine, by thread. */
export function normalizeEngineQueues(
  value: unknown,
  botOfThread: (threadId: string) => string | undefined,
): EngineQueues {
  const queues: EngineQueues = {};
  for (const [threadId, list] of Object.entries(asRecord(value))) {
    if (!Array.isArray(list)) continue;
    const botId = botOfThread(threadId) ?? '';
    const items = collect(list, (entry): QueuedFollowUp | null => {
      const raw = asRecord(entry);
      const queueId = nonEmptyText(raw.queueId);
      if (!queueId) return null;
      const why = nonEmptyText(raw.why);
      const replyToId = nonEmptyText(raw.replyToId);
      const { text, attachments: tagged } = readTaggedText(raw.text);
      const listed = collect(raw.attachments, readAttachment);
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
    if (items.length > 0) queues[threadId] = items;
  }
  return queues;
}

/** The engine may leave out what this client sent along: attachments and the answered message. */
export function keepQueuedAttachments(current: EngineQueues, next: EngineQueues): EngineQueues {
  const known = new Map<string, Pick<QueuedFollowUp, 'attachments' | 'replyToId'>>();
  for (const { queueId, attachments, replyToId } of Object.values(current).flat()) {
    const kept = { ...(attachments && { attachments }), ...(replyToId && { replyToId }) };
    if (attachments || replyToId) known.set(queueId, kept);
  }
  if (known.size === 0) return next;
  const complete = (item: QueuedFollowUp) => ({ ...known.get(item.queueId), ...item });
  return Object.fromEntries(
    Object.entries(next).map(([threadId, items]) => [threadId, items.map(complete)]),
  );
}

export function appendQueued(queues: EngineQueues, item: QueuedFollowUp): EngineQueues {
  const items = queues[item.threadId] ?? [];
  if (items.some((other) => other.queueId === item.queueId)) return queues;
  return { ...queues, [item.threadId]: [...items, item] };
}

/**
 * The first local follow-up that may go out. One that is being sent or waits for its next attempt
 * holds back the later ones of its thread, so that the conversation keeps its order; one that was
 * refused for good holds back none.
 */
export function nextLocalQueued(
  queue: QueuedFollowUp[],
  isThreadBusy: (threadId: string) => boolean,
  isHeld: (item: QueuedFollowUp) => boolean,
): QueuedFollowUp | null {
  const heldThreads = new Set<string>();
  for (const item of queue) {
    if (item.refusal || isThreadBusy(item.threadId) || heldThreads.has(item.threadId)) continue;
    if (!isHeld(item)) return item;
    heldThreads.add(item.threadId);
  }
  return null;
}

/** Whether the engine has no queue of its own, so that this page has to keep one. */
export const isFollowUpUnsupported = (status: number | undefined, message: string) =>
  status === 404 ||
  status === 405 ||
  status === 501 ||
  (status === 400 && /follow\s*-?up/i.test(message));

export function steerResultKind(
  outcome: SteerOutcome,
): 'steered' | 'stop-and-send' | 'gone' | 'error' {
  const { ok, status, steered, queued, error = '' } = outcome;
  if (ok && steered) return 'steered';
  if (ok && queued) return 'stop-and-send';
  if (status === 404 && /no such queued message/i.test(error)) return 'gone';
  return !ok && [404, 405, 501].includes(status) ? 'stop-and-send' : 'error';
}

/** Whether a message written now waits for the running turn. */
export const sendsIntoRunningTurn = (isBusyWithoutSending: boolean, isOutboxOffline: boolean) =>
  isBusyWithoutSending && !isOutboxOffline;

/** What the button of a waiting message can do, after what the engine did with the last one. */
export const steerOrStop = (engineSteers: boolean | null) =>
  engineSteers === false ? 'stop' : 'steer';

/** The pause after that many failed attempts: 1, 2, 4 … at most 30 seconds. */
export const retryPause = (attempts: number) => Math.min(30_000, 1000 * 2 ** (attempts - 1));

/** Whether the id was free. Whoever takes a follow-up first is the only one to act on it. */
export function addOnce(taken: Set<string>, id: string): boolean {
  if (taken.has(id)) return false;
  taken.add(id);
  return true;
}
