import { sendFollowUp579, sendMessage } from '../../engine/endpoints/sendMessage';
import { isFollowUpUnsupported } from '../../shell/engineState/sending/failedSends';
import { uploadFile } from '../uploadFile';
import type { OutboxEnvironment } from './createOutbox';
import type { FlusherOptions } from './flusher';

export function createTransport({
  engine,
}: Pick<OutboxEnvironment, 'engine'>): Pick<FlusherOptions, 'upload' | 'send'> {
  return {
    upload({ blob, name, type, lastModified, uploadId }) {
      const file = blob instanceof File ? blob : new File([blob], name, { type, lastModified });
      return uploadFile(engine.api, file, uploadId);
    },

    async send({ botId, threadId, text, sendId, replyToId }, attachments) {
      const message = [botId, threadId, text, sendId, attachments, { replyToId }] as const;
      // Sends the message as a follow-up, which waits for the end of the running turn. If it were
      // added to the running turn, it would overtake the messages that already wait in the
      // engine.
      const response = await sendFollowUp579(engine.api, ...message).catch((error) => {
        if (!isFollowUpUnsupported(error)) throw error;
        return sendMessage(engine.api, ...message);
      });
      // Adds the message to the thread before it leaves the outbox, so that it does not disappear
      // for a moment.
      const isThreadLoaded = engine.get().threadsSeq70[response.threadId] !== undefined;
      if (response.message && isThreadLoaded) {
        engine.mergeThreadSeq70(response.threadId, [{ sendId, ...response.message }]);
      } else if (!response.queued) {
        void engine.loadThread(botId, response.threadId);
      }
    },
  };
}
