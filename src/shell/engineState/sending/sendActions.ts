/*
 * Builds the two ways a text leaves for the engine: an immediate send, and a follow-up that may
 * wait in a queue. Both fix the thread and the reply target first, then make the request and write
 * its outcome through the session core they took beforehand. The immediate send holds the shared
 * `sending` flag while it runs and refuses to start if the flag is already set; the follow-up does
 * not look at that flag. A failed request is reported according to which thread is open and thrown
 * on to the caller, unless a follow-up can move to the local queue instead.
 */
import { type SendResult, sendFollowUp579 } from '../../../engine/endpoints/sendMessage';
import { EngineError } from '../../../engine/errors';
import { engineErrorText } from '../../../engine/errorTexts';
import type { Attachment } from '../../../engine/records/types';
import { replyToIdFor } from '../../../engine/replyTarget';
import type { InnerContext } from '../context';
import { isOfflineError } from '../session/sessionRules';
import { mergeIntoThread } from '../threads/threadCache';
import type { EngineCore, QueuedFollowUp, SendTarget } from '../types';
import { keepQueuedAttachments } from './engineQueues';
import { isFollowUpUnsupported } from './failedSends';
import { appendQueued } from './followUpQueue';
import { type OutgoingMessage, sendOptimistically } from './sendOptimistically';

const rawText = (error: unknown) => (error instanceof Error ? error.message : String(error));

export function createSendActions(context: InnerContext) {
  const { api, core } = context;

  /**
   * Sets the thread and the reply target now, because both may change before the message is sent.
   */
  function addTarget(
    message: Pick<OutgoingMessage, 'text' | 'sendId' | 'attachments'>,
    target: SendTarget | undefined,
  ): OutgoingMessage {
    const to = target ?? core.get().selection;
    if (!to) throw new EngineError('Send unavailable', 409);
    const { botId, threadId } = to;
    // Undefined means that the caller made no choice, so `replyToIdFor` decides. Null is a choice
    // of its own and is passed on as null.
    const replyToId = target?.replyToId === undefined ? replyToIdFor(threadId) : target.replyToId;
    return { ...message, botId, threadId, replyToId };
  }

  /**
   * Shows the error beside the composer of its thread, or as a notice if another thread is open.
   */
  function showFailure(error: unknown, { threadId }: OutgoingMessage): void {
    const text = engineErrorText(error);
    if (core.get().selection?.threadId === threadId) {
      core.set({ sendErrorRaw: rawText(error), sendError: text });
    } else if (!isOfflineError(error, context.environment.isDeviceOffline())) {
      // An offline error of a thread that is not open sets no text here. Its caller still learns
      // of it, because both methods throw the error again after this call.
      core.set({ notice: text });
    }
  }

  function addToEngineQueue(
    { engineQueues }: Pick<EngineCore, 'engineQueues'>,
    item: QueuedFollowUp,
    updatesBefore: number,
  ): Pick<EngineCore, 'engineQueues'> {
    // If the engine has sent its queues during the request, they are up to date. The item is then
    // missing only if it has already been sent.
    const isUpdated = context.engineQueueUpdates !== updatesBefore;
    // With a counter of 4 before the request and 4 now, the item is appended. With 5 now, the
    // queues stay as they are, so an item that has already left is not put back.
    const queues = isUpdated ? engineQueues : appendQueued(engineQueues, item);
    return { engineQueues: keepQueuedAttachments({ [item.threadId]: [item] }, queues) };
  }

  return {
    async sendMessage(
      text: string,
      sendId: string,
      attachments: Attachment[] = [],
      target?: SendTarget,
    ): Promise<SendResult> {
      // Stands outside the `try`: a refused second send must not reach the `finally`, which would
      // clear the flag of the send still running.
      if (core.get().sending) throw new EngineError('Send unavailable', 409);
      // Comes before the flag is set, because this throws when there is neither a target nor a
      // selection, and `sending` would then stay on.
      const item = addTarget({ text, sendId, attachments }, target);
      const sessionCore = context.getSessionCore();
      core.set({ sending: true, sendError: null, sendErrorRaw: null });
      try {
        const answer = await sendOptimistically(context, item);
        // Not awaited, so the caller gets its answer and the flag is cleared without waiting for
        // the reload.
        void context.actions.loadThread(item.botId, item.threadId);
        return answer;
      } catch (error) {
        showFailure(error, item);
        throw error;
      } finally {
        sessionCore.set({ sending: false });
      }
    },

    /**
     * Sends a message that the bot answers after the running turn. If the engine cannot queue it,
     * it waits in the queue of this page.
     */
    async queueMessage579(
      text: string,
      sendId: string,
      attachments: Attachment[] = [],
      target?: SendTarget,
    ): Promise<SendResult> {
      const item = addTarget({ text, sendId, attachments }, target);
      const { botId, threadId, replyToId } = item;
      const sessionCore = context.getSessionCore();
      // Copied before the request, since `addToEngineQueue` compares it with the live counter
      // afterwards. Read later, the two would be equal and an update in between would go
      // unnoticed.
      const { engineQueueUpdates } = context;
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
        // Works on the state at the time of the answer, not on a copy from before the request. A
        // part that the answer lacks spreads nothing and leaves its piece of the state alone.
        sessionCore.set((state) => ({
          ...(queued &&
            queueId &&
            addToEngineQueue(state, followUp(queueId, 'engine'), engineQueueUpdates)),
          ...(message && mergeIntoThread(state, answer.threadId, [message])),
        }));
        return answer;
      } catch (error) {
        if (!isFollowUpUnsupported(error)) {
          showFailure(error, item);
          throw error;
        }
        // Derived from the send id, so a message with the send id `a1` waits as `local:a1`.
        const queueId = `local:${sendId}`;
        sessionCore.set((state) => ({
          localQueue: [...state.localQueue, followUp(queueId, 'local')],
        }));
        return { ok: true, threadId, queued: true, queueId };
      }
    },
  };
}
