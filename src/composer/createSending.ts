import { newId } from '../engine/client/headers';
import { translate } from '../i18n/translate';
import { changeFiles, draftWith, focusComposer, returnToDraft } from './composerState';
import { createDelivery, isUnreachable, type Message } from './createDelivery';
import { composeText } from './messageText';
import type { OutboxAttachment } from './outbox/types';
import { isSendAllowed } from './sendRules';
import { toChosenFile } from './toChosenFile';
import type { ComposerParts, PendingAttachment, Sending } from './types';
import { uploadChosen } from './uploadChosen';
import { isReadable, LostFileError, sendFailureText } from './uploadFile';
import { giveBackWritten, readWritten, takeWritten, type Written } from './written';

const toOutboxAttachment = ({ uploadId, file, uploaded }: PendingAttachment): OutboxAttachment => ({
  uploadId,
  name: file.name || translate('Файл'),
  type: file.type || 'application/octet-stream',
  size: file.size,
  lastModified: file.lastModified,
  blob: uploaded ? new Blob() : file,
  ...(uploaded && { uploaded }),
});

export function createSending(parts: ComposerParts, isOnScreen: () => boolean): Sending {
  const { engine, outbox, composer, readGate, pinFeed, keepDraft } = parts;
  const { deliver, isFollowUp } = createDelivery(parts, isOnScreen);
  /** What was refused keeps its id when it is sent again: the engine may have stored it after all. */
  let refused: { key: string; sendId: string } | null = null;
  /** What is on its way out of the composer; one at a time. */
  let leaving: Written | null = null;

  function canSend({ draft, files }: Written): boolean {
    const { isUploading } = composer.get();
    return isSendAllowed({
      ...readGate(),
      hasContent: draft.trim() !== '' || files.length > 0,
      isOffline: outbox.get().offline,
      isUploading: isUploading || files.some((file) => file.status === 'uploading'),
    });
  }

  /** Uploads what the engine lacks. False when a file keeps the message from going out. */
  async function prepareFiles({ threadId, files }: Written): Promise<boolean> {
    try {
      for (const file of files) {
        if (file.uploaded) continue;
        if (!outbox.get().offline) await uploadChosen(parts, threadId, file);
        else if (!(await isReadable(file.file))) throw new LostFileError(file.file.name);
      }
    } catch (error) {
      if (error instanceof LostFileError || !isUnreachable(parts, error)) {
        composer.set({ attachmentError: { threadId, text: sendFailureText(error) } });
        return false;
      }
      outbox.markNetworkError();
    }
    return true;
  }

  async function submitWritten(botId: string, first: Written): Promise<void> {
    const { threadId, replyTo } = first;
    // Decided now: an upload may outlast the running turn.
    const isBehind = isFollowUp();
    composer.set({ queueError: null });
    pinFeed();
    const text = await composeText(first);
    if (!(await prepareFiles(first))) return;

    // A file may have been taken away while others were uploaded.
    const ids = new Set(first.files.map(({ uploadId }) => uploadId));
    const files = readWritten(composer, threadId).files.filter((file) => ids.has(file.uploadId));
    if (!text && files.length === 0) return;
    const written = { ...first, files };
    const key = JSON.stringify([threadId, text, files.map(({ uploadId }) => uploadId)]);
    const sendId = refused?.key === key ? refused.sendId : newId();
    const message: Message = {
      botId,
      threadId,
      text,
      sendId,
      attachments: files.map(toOutboxAttachment),
      ...(replyTo && { replyToId: replyTo.messageId }),
    };
    refused = null;
    // Files that are only here cannot be kept at once: such a message leaves the composer last.
    const isKept = files.every((file) => file.uploaded) && outbox.keep(message);
    let isTaken = false;
    const take = () => {
      if (!isTaken) takeWritten(composer, written);
      isTaken = true;
    };
    if (isKept) {
      take();
      leaving = null;
    }
    const outcome = await deliver(message, isBehind, take);
    if (outcome === 'safe') {
      take();
      return;
    }
    refused = { key, sendId };
    if (isTaken) {
      giveBackWritten(composer, written);
      // The chat may be gone, and with it what stores the drafts.
      keepDraft(threadId);
    }
    void outbox.acknowledge([sendId]);
    if (outcome === 'unstored') {
      const queueError = 'Не удалось сохранить сообщение в офлайн-очередь. Черновик сохранён.';
      composer.set({ queueError: translate(queueError) });
    }
  }

  return {
    async submit(pressed) {
      const selection = pressed ?? engine.get().selection;
      if (!selection || leaving) return;
      const written = { ...readWritten(composer, selection.threadId), ...pressed };
      if (!canSend(written)) return;
      leaving = written;
      await submitWritten(selection.botId, written).finally(() => {
        if (leaving === written) leaving = null;
      });
    },

    async quickSend(text) {
      const { selection } = engine.get();
      if (!selection || !text.trim()) return false;
      if (!outbox.get().offline && readGate().hasNoModel) return false;
      const message: Message = { ...selection, text, sendId: newId(), attachments: [] };
      pinFeed();
      outbox.keep(message);
      const isSafe = (await deliver(message, isFollowUp())) === 'safe';
      if (!isSafe) void outbox.acknowledge([message.sendId]);
      return isSafe;
    },

    async editQueued(item) {
      const { threadId, queueId, text, attachments = [] } = item;
      // Before it leaves the queue: the page may end at any moment.
      keepDraft(threadId, draftWith(composer, threadId, text));
      if (!(await engine.unqueue579(item))) {
        keepDraft(threadId);
        return false;
      }
      const files = attachments.map((file, at) => toChosenFile(file, `q579:${queueId}:${at}`));
      const ids = new Set(files.map(({ uploadId }) => uploadId));
      changeFiles(composer, threadId, (all) => [
        ...all.filter(({ uploadId }) => !ids.has(uploadId)),
        ...files,
      ]);
      returnToDraft(composer, threadId, text);
      keepDraft(threadId);
      focusComposer();
      return true;
    },
  };
}
