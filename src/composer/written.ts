/*
 * Carries the content of the composer through a send. A caller takes a snapshot of one thread,
 * clears the composer of that snapshot, and can put it back if the message does not go out.
 * Clearing and giving back both compare the snapshot with the current state, so that input made in
 * the meantime survives. The reply target lives outside the composer state and is read and set
 * separately.
 */
import { getReplyTo, type ReplyTarget, setReplyTo } from '../engine/replyTarget';
import { changeFiles, returnToDraft, setDraft } from './composerState';
import type { CanvasContext, ComposerState, PendingAttachment, PickedElement } from './types';

/** What the composer holds for one thread at the moment of sending. */
export interface Written {
  threadId: string;
  draft: string;
  files: PendingAttachment[];
  context?: CanvasContext;
  element?: PickedElement;
  worksUntilDone: boolean;
  /**
   * Null also when a reply target is set but belongs to another thread.
   */
  replyTo: ReplyTarget | null;
}

export function readWritten(composer: ComposerState, threadId: string): Written {
  // The maps are keyed by thread, while worksUntilDone is one flag for the whole composer.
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

/** Puts a value for one thread, or takes it away. */
function put<Value>(map: Record<string, Value>, key: string, value: Value | undefined) {
  // Builds a new object without the key and leaves the old map untouched, so the state is not
  // changed in place. An undefined value removes the key instead of storing undefined under it.
  const { [key]: _old, ...others } = map;
  return value === undefined ? others : { ...others, [key]: value };
}

/** Clears the composer of what went out. What was written or chosen since stays. */
export function takeWritten(composer: ComposerState, written: Written): void {
  const { threadId, draft, files, context, element, worksUntilDone, replyTo } = written;
  composer.set({ lastSent: { threadId } });
  // The draft is read again, since the user may have typed during the send. With "Hi" sent and "Hi
  // there" in the field, "there" stays. A text that no longer starts with the sent draft is left
  // as it is.
  const text = composer.get().drafts[threadId] ?? '';
  if (text.startsWith(draft)) setDraft(composer, threadId, text.slice(draft.length).trimStart());
  // Matching by upload id keeps files that were attached after the snapshot.
  const gone = new Set(files.map(({ uploadId }) => uploadId));
  if (gone.size > 0) {
    changeFiles(composer, threadId, (all) => all.filter(({ uploadId }) => !gone.has(uploadId)));
  }
  // Context and element are removed if they are still the very objects of the snapshot; one picked
  // since is a different object and stays. A condition that fails spreads a falsy value, which
  // adds no key to the update.
  composer.set(({ canvasContexts, pickedElements }) => ({
    ...(context &&
      canvasContexts[threadId] === context && {
        canvasContexts: put(canvasContexts, threadId, undefined),
      }),
    ...(element &&
      pickedElements[threadId] === element && {
        pickedElements: put(pickedElements, threadId, undefined),
      }),
    ...(worksUntilDone && { worksUntilDone: false }),
    attachmentError: null,
    queueError: null,
  }));
  // Compared by identity as well, so a reply target chosen since the snapshot is not cleared.
  if (replyTo && getReplyTo() === replyTo) setReplyTo(null);
}

/** Puts what did not go out back, in front of what was written since. */
export function giveBackWritten(composer: ComposerState, written: Written): void {
  const { threadId, draft, files, context, element, worksUntilDone, replyTo } = written;
  returnToDraft(composer, threadId, draft);
  if (files.length > 0) changeFiles(composer, threadId, (all) => [...files, ...all]);
  // A newer context or element wins over the returned one. If neither exists, put leaves the key
  // out. The flag is switched on again if it was on at sending, but is not switched off here.
  composer.set((state) => ({
    canvasContexts: put(state.canvasContexts, threadId, state.canvasContexts[threadId] ?? context),
    pickedElements: put(state.pickedElements, threadId, state.pickedElements[threadId] ?? element),
    worksUntilDone: state.worksUntilDone || worksUntilDone,
  }));
  // A reply target chosen in the meantime, for whichever thread, takes precedence over the old
  // one.
  if (replyTo && !getReplyTo()) setReplyTo(replyTo);
}
