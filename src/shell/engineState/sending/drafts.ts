import type { Message, RuntimeEvent } from '../../../engine/records/types';
import type { LiveDraft } from '../types';

const MOST_DRAFTS = 16;

export const draftKey = ({ itemId, turnId, eventId }: RuntimeEvent) => itemId ?? turnId ?? eventId;

function newDraft(event: RuntimeEvent, text: string, done: boolean): LiveDraft {
  const { itemId, turnId } = event;
  return { key: draftKey(event), ...(itemId && { itemId }), ...(turnId && { turnId }), text, done };
}

/** A new draft takes the place of those that were never finished. */
export function appendToDraft(drafts: LiveDraft[], event: RuntimeEvent): LiveDraft[] {
  const key = draftKey(event);
  const delta = event.delta ?? '';
  const at = drafts.findIndex((draft) => draft.key === key);
  const draft = drafts[at];
  if (draft) {
    return draft.done ? drafts : drafts.with(at, { ...draft, text: draft.text + delta });
  }
  const finished = drafts.filter((other) => other.done);
  return [...finished, newDraft(event, delta, false)].slice(-MOST_DRAFTS);
}

export function finishDraft(drafts: LiveDraft[], event: RuntimeEvent): LiveDraft[] {
  const key = draftKey(event);
  const at = drafts.findIndex((draft) => draft.key === key);
  const draft = drafts[at];
  return draft
    ? drafts.with(at, { ...draft, text: event.text ?? draft.text, done: true })
    : [...drafts, newDraft(event, event.text ?? '', true)];
}

/** Takes out what the bot's message now shows; the same list when there is nothing to take out. */
export function dropDelivered(drafts: LiveDraft[], { itemId, turnId }: Message): LiveDraft[] {
  const left = drafts.filter((draft) =>
    itemId ? draft.itemId !== itemId : !draft.done || draft.turnId !== turnId,
  );
  return left.length === drafts.length ? drafts : left;
}
