import { isDuplicateSend } from '../../../engine/errors';
import { engineErrorText } from '../../../engine/errorTexts';
import type { InnerContext } from '../context';
import type { QueuedFollowUp } from '../types';
import { getRetryDelay, isTemporaryFailure } from './failedSends';
import { addOnce, nextLocalQueued } from './followUpQueue';
import { saveFollowUps } from './followUpStorage';
import { sendOptimistically } from './sendOptimistically';

export type LocalQueue = ReturnType<typeof createLocalQueue>;

/**
 * Sends the follow-ups that the engine cannot queue, one at a time for each thread, as soon as
 * the thread is idle. They stay in the tab's storage until they are delivered.
 */
export function createLocalQueue(context: InnerContext, claimedIds: Set<string>) {
  const { core } = context;
  /** Follow-ups that are being sent. They appear in the thread and no longer in the queue. */
  const inFlight = new Map<string, QueuedFollowUp>();
  const attempts = new Map<string, { count: number; nextAt: number }>();
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isRunning = false;

  function save(): void {
    saveFollowUps(context.environment.tab, [...inFlight.values(), ...core.get().localQueue]);
  }

  function takeOut(item: QueuedFollowUp): void {
    inFlight.set(item.queueId, item);
    core.set(({ localQueue }) => ({
      localQueue: localQueue.filter((other) => other.queueId !== item.queueId),
    }));
  }

  /** Puts the follow-up first, so that no later one overtakes it. */
  function putBack(item: QueuedFollowUp): void {
    // A sign-out has cleared the queue meanwhile.
    if (!inFlight.delete(item.queueId)) return;
    claimedIds.delete(item.queueId);
    core.set(({ localQueue }) => ({ localQueue: [item, ...localQueue] }));
  }

  async function send(item: QueuedFollowUp): Promise<void> {
    const { queueId, botId, threadId, text, attachments, replyToId } = item;
    const sendId = item.sendId ?? queueId;
    try {
      await sendOptimistically(context, { botId, threadId, text, sendId, attachments, replyToId });
    } catch (error) {
      if (!isDuplicateSend(error)) throw error;
    }
    inFlight.delete(queueId);
    attempts.delete(queueId);
    claimedIds.delete(queueId);
    save();
    void context.actions.loadThread(botId, threadId);
  }

  function handleFailure(item: QueuedFollowUp, error: unknown): void {
    if (!inFlight.has(item.queueId)) return;
    const notice = engineErrorText(error);
    const isTemporary = isTemporaryFailure(error, !context.environment.isDeviceOffline());
    const count = (attempts.get(item.queueId)?.count ?? 0) + 1;
    attempts.set(item.queueId, { count, nextAt: context.now() + getRetryDelay(count) });
    putBack(isTemporary ? item : { ...item, refusal: notice });
    if (count === 1 || !isTemporary) core.set({ notice });
  }

  const isWaiting = ({ queueId }: QueuedFollowUp) =>
    (attempts.get(queueId)?.nextAt ?? 0) > context.now();

  function scheduleRetry(): void {
    clearTimeout(timer);
    const times = core
      .get()
      .localQueue.filter((item) => !item.refusal && isWaiting(item))
      .map((item) => attempts.get(item.queueId)?.nextAt ?? 0);
    if (times.length > 0) timer = setTimeout(run, Math.min(...times) - context.now());
  }

  function run(): void {
    if (!isRunning) return;
    const { authPhase, sending, localQueue, liveBusySeq70, allBots } = core.get();
    if (authPhase !== 'connected' || sending) return;
    const sendingTo = new Set([...inFlight.values()].map((item) => item.threadId));
    const item = nextLocalQueued(
      localQueue,
      (threadId) => liveBusySeq70[threadId] === true || sendingTo.has(threadId),
      (other) =>
        claimedIds.has(other.queueId) ||
        isWaiting(other) ||
        // A follow-up waits until the bot list of this session has loaded and contains its bot.
        !allBots.some((bot) => bot.id === other.botId),
    );
    if (!item || !addOnce(claimedIds, item.queueId)) {
      scheduleRetry();
      return;
    }
    takeOut(item);
    send(item)
      .catch((error) => handleFailure(item, error))
      .finally(run);
  }

  return {
    run,
    save,
    takeOut,
    putBack,
    send,
    start(): void {
      isRunning = true;
      run();
    },
    stop(): void {
      isRunning = false;
      clearTimeout(timer);
    },
    /**
     * Clears the queue after a sign-out, so that nothing is sent or stored for the next person.
     * Messages in flight are archived with the other stored data of their author.
     */
    clear(): void {
      inFlight.clear();
      attempts.clear();
      claimedIds.clear();
      save();
    },
  };
}
