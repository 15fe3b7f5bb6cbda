import { isDuplicateSend } from '../../../engine/errors';
import { engineErrorText } from '../../../engine/errorTexts';
import type { InnerContext } from '../context';
import { isOfflineError, statusOf } from '../session/sessionRules';
import type { QueuedFollowUp } from '../types';
import { saveFollowUps } from './followUpStorage';
import { addOnce, nextLocalQueued, retryPause } from './queue';
import { sendAndShow } from './sendAndShow';

export type LocalQueue = ReturnType<typeof createLocalQueue>;

/**
 * Sends the follow-ups that the engine cannot queue, each thread's one after another, as soon as
 * the thread is idle. They stay in the tab's storage until they are delivered.
 */
export function createLocalQueue(context: InnerContext, taken: Set<string>) {
  const { core } = context;
  /** Taken out of the list, and shown in the thread instead. */
  const underWay = new Map<string, QueuedFollowUp>();
  const attempts = new Map<string, { count: number; nextAt: number }>();
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isRunning = false;

  function save(): void {
    saveFollowUps(context.outside.tab, [...underWay.values(), ...core.get().localQueue]);
  }

  function takeOut(item: QueuedFollowUp): void {
    underWay.set(item.queueId, item);
    core.set(({ localQueue }) => ({
      localQueue: localQueue.filter((other) => other.queueId !== item.queueId),
    }));
  }

  /** To the front, so that nothing written later overtakes it. */
  function putBack(item: QueuedFollowUp): void {
    // Gone after a sign-out: it belongs to nobody here.
    if (!underWay.delete(item.queueId)) return;
    taken.delete(item.queueId);
    core.set(({ localQueue }) => ({ localQueue: [item, ...localQueue] }));
  }

  async function send(item: QueuedFollowUp): Promise<void> {
    const { queueId, botId, threadId, text, attachments, replyToId } = item;
    const sendId = item.sendId ?? queueId;
    try {
      await sendAndShow(context, { botId, threadId, text, sendId, attachments, replyToId });
    } catch (error) {
      if (!isDuplicateSend(error)) throw error;
    }
    underWay.delete(queueId);
    attempts.delete(queueId);
    taken.delete(queueId);
    save();
    void context.actions.loadThread(botId, threadId);
  }

  function noteFailure(item: QueuedFollowUp, error: unknown): void {
    if (!underWay.has(item.queueId)) return;
    const notice = engineErrorText(error);
    // An expired session is no refusal: the message goes out after the next sign-in.
    const isTemporary =
      isOfflineError(error, context.outside.isDeviceOffline()) || statusOf(error) === 401;
    const count = (attempts.get(item.queueId)?.count ?? 0) + 1;
    attempts.set(item.queueId, { count, nextAt: context.now() + retryPause(count) });
    putBack(isTemporary ? item : { ...item, refusal: notice });
    if (count === 1 || !isTemporary) core.set({ notice });
  }

  const isWaiting = ({ queueId }: QueuedFollowUp) =>
    (attempts.get(queueId)?.nextAt ?? 0) > context.now();

  function planNext(): void {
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
    const sendingTo = new Set([...underWay.values()].map((item) => item.threadId));
    const item = nextLocalQueued(
      localQueue,
      (threadId) => liveBusySeq70[threadId] === true || sendingTo.has(threadId),
      (other) =>
        taken.has(other.queueId) ||
        isWaiting(other) ||
        // Known once the list of this session has arrived.
        !allBots.some((bot) => bot.id === other.botId),
    );
    if (!item || !addOnce(taken, item.queueId)) {
      planNext();
      return;
    }
    takeOut(item);
    send(item)
      .catch((error) => noteFailure(item, error))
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
    /** After a sign-out nothing is put back, and nothing is kept for whoever comes next. What was under
     * way has been set aside with all that its writer has here. */
    forget(): void {
      underWay.clear();
      attempts.clear();
      taken.clear();
      save();
    },
  };
}
