import type { SteerOutcome } from '../../../engine/endpoints/sending';
import type { QueuedFollowUp } from '../types';
import type { EngineQueues } from './engineQueues';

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
