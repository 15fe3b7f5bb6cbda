/*
 * Offers an immediate send and a queued follow-up that share the same preparation and the same
 * error display. Each settles its destination before the first await, so a later change of
 * selection cannot redirect the message, and keeps one core for the writes that follow the
 * request. `sending` lets one immediate send run at a time, while follow-ups may start during it.
 * A follow-up ends in the engine queue, in the thread, or, if the engine does not support it, in
 * the local queue.
 */
import { sendFollowUp579 } from '../../../engine/endpoints/sending';
import { EngineError } from '../../../engine/errors';
import { engineErrorText } from '../../../engine/errorTexts';
import { replyToIdFor } from '../../../engine/replyTarget';
import type { InnerContext } from '../context';
import { isOfflineError, statusOf } from '../session/sessionRules';
import { mergeIntoThread } from '../threads/threadCache';
import type { EngineActions, EngineCore, QueuedFollowUp, SendTarget } from '../types';
import { keepQueuedAttachments } from './engineQueues';
import { appendQueued, isFollowUpUnsupported } from './queue';
import { type Outgoing, sendAndShow } from './sendAndShow';

/**
 * Anything can be thrown in JavaScript, so a value that is not an `Error` is turned into a string.
 */
const rawText = (error: unknown) => (error instanceof Error ? error.message : String(error));

type SendActions = Pick<EngineActions, 'sendMessage' | 'queueMessage579'>;

export function createSendActions(context: InnerContext): SendActions {
  const { api, core } = context;

  /** Takes place and reply link at this moment: both may change before the message is out. */
  function addressed(
    message: Pick<Outgoing, 'text' | 'sendId' | 'attachments'>,
    target: SendTarget | undefined,
  ): Outgoing {
    // An explicit target wins over the selection, which lets a caller send to a thread that is not
    // open. With neither, the 409 is thrown before any state has changed.
    const to = target ?? core.get().selection;
    if (!to) throw new EngineError('Send unavailable', 409);
    const { botId, threadId } = to;
    const replyToId = target?.replyToId === undefined ? replyToIdFor(threadId) : target.replyToId;
    return { ...message, botId, threadId, replyToId };
  }

  /** Shows the failure beside the composer it belongs to, else where it is seen. */
  function showFailure(error: unknown, { threadId }: Outgoing): void {
    const text = engineErrorText(error);
    // The selection is read now, after the request, because the user may have moved to another
    // thread in the meantime.
    if (core.get().selection?.threadId === threadId) {
      core.set({ sendErrorRaw: rawText(error), sendError: text });
    } else if (!isOfflineError(error, context.outside.isDeviceOffline())) {
      core.set({ notice: text });
    }
  }

  function addToEngineQueue(
    { engineQueues }: Pick<EngineCore, 'engineQueues'>,
    item: QueuedFollowUp,
    toldBefore: number,
  ): Pick<EngineCore, 'engineQueues'> {
    // Told in the meantime, the queue is right as it is: the item may have gone out already.
    const isTold = context.queuesTold !== toldBefore;
    const queues = isTold ? engineQueues : appendQueued(engineQueues, item);
    // The item is handed over in both cases, even when the queues were left alone, so
    // `keepQueuedAttachments` can work with the entry as this device knows it.
    return { engineQueues: keepQueuedAttachments({ [item.threadId]: [item] }, queues) };
  }

  return {
    async sendMessage(text, sendId, attachments = [], target) {
      if (core.get().sending) throw new EngineError('Send unavailable', 409);
      const item = addressed({ text, sendId, attachments }, target);
      // Taken before the request and used again in `finally`, so the flag is reset through the
      // same core however long the request takes.
      const own = context.ownCore();
      // Clears the error of an earlier attempt together with setting the flag, so the old text
      // does not stand beside a new send.
      core.set({ sending: true, sendError: null, sendErrorRaw: null });
      try {
        const answer = await sendAndShow(context, item);
        void context.actions.loadThread(item.botId, item.threadId);
        return answer;
      } catch (error) {
        showFailure(error, item);
        throw error;
      } finally {
        own.set({ sending: false });
      }
    },

    async queueMessage579(text, sendId, attachments = [], target) {
      const item = addressed({ text, sendId, attachments }, target);
      const { botId, threadId, replyToId } = item;
      const own = context.ownCore();
      // Holds the count from before the request. If it is 7 here and 8 when the answer is handled,
      // the queues were told in between and the item is not appended.
      const { queuesTold } = context;
      context.actions.clearSendError();
      const followUp = (queueId: string, where: 'engine' | 'local'): QueuedFollowUp => ({
        queueId,
        text,
        threadId,
        botId,
        where,
        sendId,
        ...(replyToId && { replyToId }),
        ...(attachments.length > 0 && { attachments }),
      });
      try {
        const answer = await sendFollowUp579(api, botId, threadId, text, sendId, attachments, {
          replyToId,
        });
        const { queued, queueId, message } = answer;
        own.set((state) => ({
          ...(queued &&
            queueId &&
            addToEngineQueue(state, followUp(queueId, 'engine'), queuesTold)),
          ...(message && mergeIntoThread(state, answer.threadId, [message])),
        }));
        return answer;
      } catch (error) {
        // Only an engine that does not support follow-ups leads to the local queue. Any other
        // error is shown and thrown, and nothing is queued.
        if (!isFollowUpUnsupported(statusOf(error), rawText(error))) {
          showFailure(error, item);
          throw error;
        }
        const queueId = `local:${sendId}`;
        own.set((state) => ({ localQueue: [...state.localQueue, followUp(queueId, 'local')] }));
        // Has the form of an engine answer, so the caller sees a queued message and does not need
        // to know which queue holds it.
        return { ok: true, threadId, queued: true, queueId };
      }
    },
  };
}
