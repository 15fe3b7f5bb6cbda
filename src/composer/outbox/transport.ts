import { sendFollowUp579, sendMessage } from '../../engine/endpoints/sendMessage';
import { isFollowUpUnsupported } from '../../shell/engineState/sending/followUpQueue';
import { getErrorStatus } from '../../shell/engineState/session/sessionRules';
import { uploadFile } from '../uploadFile';
import type { OutboxOutside } from './createOutbox';
import type { FlusherOptions } from './flusher';

/** How a waiting message reaches the engine and its thread. */
export function createTransport({
  engine,
}: Pick<OutboxOutside, 'engine'>): Pick<FlusherOptions, 'upload' | 'send'> {
  return {
    upload({ blob, name, type, lastModified, uploadId }) {
      const file = blob instanceof File ? blob : new File([blob], name, { type, lastModified });
      return uploadFile(engine.api, file, uploadId);
    },

    async send({ botId, threadId, text, sendId, replyToId }, attachments) {
      const message = [botId, threadId, text, sendId, attachments, { replyToId }] as const;
      // Behind a running turn, not into it: there it would overtake what waits in the engine.
      const answer = await sendFollowUp579(engine.api, ...message).catch((error) => {
        const words = error instanceof Error ? error.message : '';
        if (!isFollowUpUnsupported(getErrorStatus(error), words)) throw error;
        return sendMessage(engine.api, ...message);
      });
      // The thread shows the message before it leaves the outbox.
      const isRead = engine.get().threadsSeq70[answer.threadId] !== undefined;
      if (answer.message && isRead) {
        engine.mergeThreadSeq70(answer.threadId, [{ sendId, ...answer.message }]);
      } else if (!answer.queued) {
        void engine.loadThread(botId, answer.threadId);
      }
    },
  };
}
