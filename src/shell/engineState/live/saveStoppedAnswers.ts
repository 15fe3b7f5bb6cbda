import type { DeviceStorage } from '../../../engine/deviceStorage';
import { replaceAttachmentTags } from '../../../i18n/botText';
import type { EngineCore, LiveDraft, StoppedPartial } from '../types';
import { MAX_STOPPED_PARTIALS, STOPPED_ANSWERS_KEY } from './stoppedAnswers';

/**
 * The text that the bot had written when it was stopped, or null if there is nothing worth
 * keeping.
 */
export function stoppedPartialMessage(
  threadId: string,
  drafts: LiveDraft[],
  now: number,
): StoppedPartial | null {
  const written = drafts.map((draft) => draft.text).filter((text) => text !== '');
  const text = replaceAttachmentTags(written.join('\n\n')).trim();
  if (text === '' || /^\[digest\]/i.test(text)) return null;
  const turnId = drafts.findLast((draft) => draft.turnId)?.turnId;
  const id = `stopped-seq65-${now.toString(36)}`;
  return { id, threadId, ...(turnId && { turnId }), text, at: now };
}

/** Stores one stopped answer per turn. A later one replaces the earlier one. */
export function addStoppedPartial(
  partials: StoppedPartial[],
  partial: StoppedPartial,
): StoppedPartial[] {
  const others = partials.filter(
    (other) => other.threadId !== partial.threadId || other.turnId !== partial.turnId,
  );
  return [...others, partial].slice(-MAX_STOPPED_PARTIALS);
}

/** Saves the drafts of a thread that the user stops as a stopped answer. */
export function saveStoppedDrafts(
  { streamsSeq70, threadsSeq70, stoppedPartials }: EngineCore,
  threadId: string,
  now: number,
): Pick<EngineCore, 'stoppedPartials'> {
  const partial = stoppedPartialMessage(threadId, streamsSeq70[threadId] ?? [], now);
  if (!partial) return { stoppedPartials };
  const afterId = threadsSeq70[threadId]?.at(-1)?.id;
  const draftKey = streamsSeq70[threadId]?.at(-1)?.key;
  const placed = { ...partial, ...(afterId && { afterId }), ...(draftKey && { draftKey }) };
  return { stoppedPartials: addStoppedPartial(stoppedPartials, placed) };
}

export const markContinued = (
  { stoppedPartials }: Pick<EngineCore, 'stoppedPartials'>,
  threadId: string,
): Pick<EngineCore, 'stoppedPartials'> => ({
  stoppedPartials: stoppedPartials.map((partial) =>
    partial.threadId === threadId ? { ...partial, isContinued: true } : partial,
  ),
});

export function saveStoppedPartials(partials: StoppedPartial[], storage: DeviceStorage): void {
  if (partials.length === 0) storage.remove(STOPPED_ANSWERS_KEY);
  else storage.write(STOPPED_ANSWERS_KEY, JSON.stringify(partials));
}
