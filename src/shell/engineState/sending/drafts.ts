/*
 * Maintains the list of bot texts that stream in before the stored message arrives. Deltas extend
 * a draft, a final event settles its text, and the delivered message removes it. The given list is
 * never changed in place.
 */
import type { Message, RuntimeEvent } from '../../../engine/records/types';
import type { LiveDraft } from '../types';

const MAX_DRAFTS = 16;

/**
 * The item id comes first, so two items of one turn get separate drafts.
 */
export const draftKey = ({ itemId, turnId, eventId }: RuntimeEvent) => itemId ?? turnId ?? eventId;

function newDraft(event: RuntimeEvent, text: string, done: boolean): LiveDraft {
  const { itemId, turnId } = event;
  return { key: draftKey(event), ...(itemId && { itemId }), ...(turnId && { turnId }), text, done };
}

/** Adds a text delta to its draft. A new draft replaces those that were never finished. */
export function appendToDraft(drafts: LiveDraft[], event: RuntimeEvent): LiveDraft[] {
  const key = draftKey(event);
  const delta = event.delta ?? '';
  const at = drafts.findIndex((draft) => draft.key === key);
  const draft = drafts[at];
  if (draft) {
    // A late delta must not be appended to a text that is already final.
    return draft.done ? drafts : drafts.with(at, { ...draft, text: draft.text + delta });
  }
  const finished = drafts.filter((other) => other.done);
  return [...finished, newDraft(event, delta, false)].slice(-MAX_DRAFTS);
}

export function finishDraft(drafts: LiveDraft[], event: RuntimeEvent): LiveDraft[] {
  const key = draftKey(event);
  const at = drafts.findIndex((draft) => draft.key === key);
  const draft = drafts[at];
  // The final text replaces the collected deltas; if the event has none, they stay.
  return draft
    ? drafts.with(at, { ...draft, text: event.text ?? draft.text, done: true })
    : [...drafts, newDraft(event, event.text ?? '', true)];
}

/** Removes the drafts that the bot's message replaces. Returns the same list if there are none. */
export function removeDeliveredDrafts(
  drafts: LiveDraft[],
  { itemId, turnId }: Message,
): LiveDraft[] {
  // Without an item id, only finished drafts of the same turn go.
  const left = drafts.filter((draft) =>
    itemId ? draft.itemId !== itemId : !draft.done || draft.turnId !== turnId,
  );
  return left.length === drafts.length ? drafts : left;
}
