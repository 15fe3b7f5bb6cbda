import { getReplyTo, type ReplyTarget, setReplyTo } from '../engine/replyTarget';
import { currentLanguage, translate } from '../i18n/translate';
import { prependToDraft, setDraft, updateFiles } from './composerState';
import type { CanvasContext, ComposerState, PendingAttachment, PickedElement } from './types';

/** The content of the composer for one thread. */
export interface ComposedMessage {
  threadId: string;
  draft: string;
  files: PendingAttachment[];
  context?: CanvasContext;
  element?: PickedElement;
  worksUntilDone: boolean;
  replyTo: ReplyTarget | null;
}

export function readComposedMessage(composer: ComposerState, threadId: string): ComposedMessage {
  const { drafts, files, canvasContexts, pickedElements, worksUntilDone } = composer.get();
  const replyTo = getReplyTo();
  return {
    threadId,
    draft: drafts[threadId] ?? '',
    files: files[threadId] ?? [],
    context: canvasContexts[threadId],
    element: pickedElements[threadId],
    worksUntilDone,
    replyTo: replyTo?.threadId === threadId ? replyTo : null,
  };
}

const workUntilDonePrompt =
  'Работай до полного завершения задачи: проверь результат, продолжай следующие необходимые шаги и сообщи, что именно сделано.';

/**
 * Builds the text to send from the draft, the "work until done" option and the context of the
 * canvas.
 */
export async function buildMessageText({
  draft,
  files,
  context,
  element,
  worksUntilDone,
}: ComposedMessage): Promise<string> {
  const parts = [draft.trim(), worksUntilDone && translate(workUntilDonePrompt)];
  const text = parts.filter(Boolean).join('\n\n');
  const isEmpty = !text && files.length === 0;
  if (isEmpty || !(context || element)) return text;
  // This import causes no request, because the canvas that provided the context has already
  // loaded the module.
  const canvas = await import('../content/sandbox/chatTexts');
  const language = currentLanguage();
  return canvas.pickedElementPrompt(
    canvas.canvasContextBlock(text, context, language),
    element,
    language,
  );
}

/** Returns a copy of the map with a value set or removed. */
function withValue<Value>(map: Record<string, Value>, key: string, value: Value | undefined) {
  const { [key]: _old, ...others } = map;
  return value === undefined ? others : { ...others, [key]: value };
}

/**
 * Removes a sent message from the composer. Text and files that the user has added since then
 * stay.
 */
export function clearComposedMessage(composer: ComposerState, composed: ComposedMessage): void {
  const { threadId, draft, files, context, element, worksUntilDone, replyTo } = composed;
  composer.set({ lastSent: { threadId } });
  const text = composer.get().drafts[threadId] ?? '';
  if (text.startsWith(draft)) setDraft(composer, threadId, text.slice(draft.length).trimStart());
  const sentIds = new Set(files.map(({ uploadId }) => uploadId));
  if (sentIds.size > 0) {
    updateFiles(composer, threadId, (all) => all.filter(({ uploadId }) => !sentIds.has(uploadId)));
  }
  composer.set(({ canvasContexts, pickedElements }) => ({
    ...(context &&
      canvasContexts[threadId] === context && {
        canvasContexts: withValue(canvasContexts, threadId, undefined),
      }),
    ...(element &&
      pickedElements[threadId] === element && {
        pickedElements: withValue(pickedElements, threadId, undefined),
      }),
    ...(worksUntilDone && { worksUntilDone: false }),
    attachmentError: null,
    queueError: null,
  }));
  if (replyTo && getReplyTo() === replyTo) setReplyTo(null);
}

/**
 * Restores a message that could not be sent, in front of the text that the user has typed since
 * then.
 */
export function restoreComposedMessage(composer: ComposerState, composed: ComposedMessage): void {
  const { threadId, draft, files, context, element, worksUntilDone, replyTo } = composed;
  prependToDraft(composer, threadId, draft);
  if (files.length > 0) updateFiles(composer, threadId, (all) => [...files, ...all]);
  composer.set((state) => ({
    canvasContexts: withValue(
      state.canvasContexts,
      threadId,
      state.canvasContexts[threadId] ?? context,
    ),
    pickedElements: withValue(
      state.pickedElements,
      threadId,
      state.pickedElements[threadId] ?? element,
    ),
    worksUntilDone: state.worksUntilDone || worksUntilDone,
  }));
  if (replyTo && !getReplyTo()) setReplyTo(replyTo);
}
