import { newUuid } from '../engine/newUuid';
import { translate } from '../i18n/translate';
import type { QueuedFollowUp } from '../shell/engineState/types';
import {
  buildMessageText,
  type ComposedMessage,
  clearComposedMessage,
  readComposedMessage,
  restoreComposedMessage,
} from './composedMessage';
import {
  focusComposer,
  isUploading,
  prependToDraft,
  prependToText,
  updateFiles,
} from './composerState';
import { createDelivery, isUnreachable } from './createDelivery';
import { markDraftSent, saveDraft } from './drafts/draftActions';
import type { InFlightMessage, OutboxAttachment } from './outbox/types';
import { isSendAllowed } from './sendRules';
import { toPendingAttachment } from './toPendingAttachment';
import type { ComposerParts, PendingAttachment, SubmittedDraft } from './types';
import { isReadable, sendErrorText, UnreadableFileError } from './uploadFile';
import { uploadPendingAttachment } from './uploadPendingAttachment';

const toOutboxAttachment = ({ uploadId, file, uploaded }: PendingAttachment): OutboxAttachment => ({
  uploadId,
  name: file.name || translate('Файл'),
  type: file.type || 'application/octet-stream',
  size: file.size,
  lastModified: file.lastModified,
  blob: uploaded ? new Blob() : file,
  ...(uploaded && { uploaded }),
});

export function createSending(parts: ComposerParts, isOnScreen: () => boolean) {
  const { engine, outbox, composer, readGate, scrollFeedToEnd } = parts;
  const { deliver, isBusy } = createDelivery(parts, isOnScreen);
  /**
   * A rejected message keeps its send id for the next attempt, because the engine may have stored
   * it in spite of the error.
   */
  let lastRejected: { key: string; sendId: string } | null = null;
  /** The message that each thread is submitting. A thread submits one at a time. */
  const submitting = new Map<string, ComposedMessage>();

  function canSend({ threadId, draft, files }: ComposedMessage): boolean {
    return isSendAllowed({
      ...readGate(),
      hasContent: draft.trim() !== '' || files.length > 0,
      isOffline: outbox.get().offline,
      isUploading: isUploading(composer.get(), threadId),
    });
  }

  /**
   * Uploads the attachments that the engine does not have yet. Returns false if one of them
   * prevents sending.
   */
  async function prepareFiles({ threadId, files }: ComposedMessage): Promise<boolean> {
    try {
      for (const file of files) {
        if (file.uploaded) continue;
        if (!outbox.get().offline) await uploadPendingAttachment(parts, threadId, file);
        else if (!(await isReadable(file.file))) throw new UnreadableFileError(file.file.name);
      }
    } catch (error) {
      if (error instanceof UnreadableFileError || !isUnreachable(parts, error)) {
        composer.set({ attachmentError: { threadId, text: sendErrorText(error) } });
        return false;
      }
      outbox.markNetworkError();
    }
    return true;
  }

  async function submitMessage(botId: string, snapshot: ComposedMessage): Promise<void> {
    const { threadId, replyTo } = snapshot;
    // Read before the uploads, which may take longer than the running turn.
    const wasBusy = isBusy();
    composer.set({ queueError: null });
    scrollFeedToEnd();
    const text = await buildMessageText(snapshot);
    if (!(await prepareFiles(snapshot))) return;

    // The user may have removed an attachment during the uploads.
    const ids = new Set(snapshot.files.map(({ uploadId }) => uploadId));
    const files = readComposedMessage(composer, threadId).files.filter((file) =>
      ids.has(file.uploadId),
    );
    if (!text && files.length === 0) return;
    const composed = { ...snapshot, files };
    const key = JSON.stringify([threadId, text, files.map(({ uploadId }) => uploadId)]);
    const sendId = lastRejected?.key === key ? lastRejected.sendId : newUuid();
    const message: InFlightMessage = {
      botId,
      threadId,
      text,
      sendId,
      attachments: files.map(toOutboxAttachment),
      ...(replyTo && { replyToId: replyTo.messageId }),
    };
    lastRejected = null;
    // A message with files that are not uploaded cannot be saved synchronously. The composer
    // keeps it until it is delivered or stored.
    const isSavedInFlight = files.every((file) => file.uploaded) && outbox.saveInFlight(message);
    let isCleared = false;
    const clearComposer = () => {
      if (isCleared) return;
      isCleared = true;
      markDraftSent(parts, threadId);
      clearComposedMessage(composer, composed);
    };
    if (isSavedInFlight) {
      clearComposer();
      submitting.delete(threadId);
    }
    const outcome = await deliver(message, wasBusy, clearComposer);
    if (outcome === 'safe') {
      clearComposer();
      return;
    }
    lastRejected = { key, sendId };
    if (isCleared) {
      restoreComposedMessage(composer, composed);
      // The chat component normally saves the drafts, but it may be unmounted by now.
      saveDraft(parts, threadId);
    }
    void outbox.acknowledge([sendId]);
    if (outcome === 'unstored') {
      const queueError = 'Не удалось сохранить сообщение в офлайн-очередь. Черновик сохранён.';
      composer.set({ queueError: translate(queueError) });
    }
  }

  return {
    /**
     * Sends the draft and the attachments of the current thread. `submitted` is the draft of a
     * user who pressed Enter before this module was loaded.
     */
    async submit(submitted?: SubmittedDraft) {
      const selection = submitted ?? engine.get().selection;
      if (!selection || submitting.has(selection.threadId)) return;
      const composed = { ...readComposedMessage(composer, selection.threadId), ...submitted };
      if (!canSend(composed)) return;
      submitting.set(composed.threadId, composed);
      await submitMessage(selection.botId, composed).finally(() => {
        if (submitting.get(composed.threadId) === composed) submitting.delete(composed.threadId);
      });
    },

    /**
     * Sends a text without changing the draft. Resolves to true if the message is sent or stored
     * in the outbox.
     */
    async quickSend(text: string) {
      const { selection } = engine.get();
      if (!selection || !text.trim()) return false;
      if (!outbox.get().offline && readGate().hasNoModel) return false;
      const message: InFlightMessage = { ...selection, text, sendId: newUuid(), attachments: [] };
      scrollFeedToEnd();
      outbox.saveInFlight(message);
      const isSafe = (await deliver(message, isBusy())) === 'safe';
      if (!isSafe) void outbox.acknowledge([message.sendId]);
      return isSafe;
    },

    /**
     * Moves a queued follow-up message back into the draft. Resolves to false if it has already
     * been sent.
     */
    async editQueued(item: QueuedFollowUp) {
      const { threadId, queueId, text, attachments = [] } = item;
      // Saves the draft before the message leaves the queue, because the page may close at any
      // moment.
      saveDraft(parts, threadId, prependToText(composer, threadId, text));
      if (!(await engine.unqueue579(item))) {
        saveDraft(parts, threadId);
        return false;
      }
      const files = attachments.map((file, at) =>
        toPendingAttachment(file, `q579:${queueId}:${at}`),
      );
      const ids = new Set(files.map(({ uploadId }) => uploadId));
      updateFiles(composer, threadId, (all) => [
        ...all.filter(({ uploadId }) => !ids.has(uploadId)),
        ...files,
      ]);
      prependToDraft(composer, threadId, text);
      saveDraft(parts, threadId);
      focusComposer();
      return true;
    },
  };
}
