import type { SteerOutcome } from '../../../engine/endpoints/sendMessage';
import type { QueuedFollowUp } from '../types';
import type { EngineQueues } from './engineQueues';

export function appendQueued(queues: EngineQueues, item: QueuedFollowUp): EngineQueues {
  const items = queues[item.threadId] ?? [];
  if (items.some((other) => other.queueId === item.queueId)) return queues;
  return { ...queues, [item.threadId]: [...items, item] };
}

/**
 * Returns the first local follow-up that may be sent. One that is being sent or waits for a retry
 * blocks the later ones of its thread, which keeps their order. One that was rejected for good
 * blocks none.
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

export function steerResultKind(
  outcome: SteerOutcome,
): 'steered' | 'stop-and-send' | 'gone' | 'error' {
  const { ok, status, steered, queued, error = '' } = outcome;
  if (ok && steered) return 'steered';
  if (ok && queued) return 'stop-and-send';
  if (status === 404 && /no such queued message/i.test(error)) return 'gone';
  return !ok && [404, 405, 501].includes(status) ? 'stop-and-send' : 'error';
}

/**
 * Whether a message has to wait in the engine's queue for the running turn. Without a connection it
 * waits in the outbox.
 */
export const sendsIntoRunningTurn = (isBusy: boolean, isOutboxOffline: boolean) =>
  isBusy && !isOutboxOffline;

/**
 * The action that the button of a queued message offers: "steer" passes the message to the
 * running turn, "stop" ends the turn if the engine cannot steer it.
 */
export const steerOrStop = (engineSteers: boolean | null) =>
  engineSteers === false ? 'stop' : 'steer';

/**
 * Claims an id. Returns false if it is already claimed, so that only one caller handles a
 * follow-up.
 */
export function addOnce(claimedIds: Set<string>, id: string): boolean {
  if (claimedIds.has(id)) return false;
  claimedIds.add(id);
  return true;
}
