import { type DeviceStorage, readJson } from '../../../engine/deviceStorage';
import { isRecord } from '../../../engine/records/coerce';
import type { Message, MessagePage, StoppedAnswer } from '../../../engine/records/types';
import type { StoppedPartial } from '../types';

export const STOPPED_ANSWERS_KEY = 'tolva.stopped-answers';

/**
 * Reads the stopped answers that this tab has stored. The engine may forget the text of a stopped
 * answer, so the tab keeps it across reloads.
 */
export function readStoppedPartials(storage: DeviceStorage): StoppedPartial[] {
  const stored = readJson(storage, STOPPED_ANSWERS_KEY);
  if (!Array.isArray(stored)) return [];
  return stored.filter(
    (partial): partial is StoppedPartial =>
      isRecord(partial) &&
      typeof partial.id === 'string' &&
      typeof partial.threadId === 'string' &&
      typeof partial.text === 'string' &&
      typeof partial.at === 'number',
  );
}

export const MAX_STOPPED_PARTIALS = 20;

/** Adds answers that were stopped on another device, or before this tab was open. */
export function mergeStoppedAnswers(
  partials: StoppedPartial[],
  threadId: string,
  { stopped = [], messages }: Pick<MessagePage, 'stopped' | 'messages'>,
): StoppedPartial[] {
  const isKnown = ({ turnId }: StoppedAnswer) => partials.some((one) => one.turnId === turnId);
  const lastId = messages.at(-1)?.id;
  const added = stopped
    .filter((answer) => !isKnown(answer))
    .map((answer) => ({
      ...answer,
      id: `stopped-seq65-${answer.at.toString(36)}`,
      threadId,
      isContinued: answer.afterId !== lastId,
    }));
  if (added.length === 0) return partials;
  return [...partials, ...added]
    .sort((one, other) => one.at - other.at)
    .slice(-MAX_STOPPED_PARTIALS);
}

/** Returns false once the engine has delivered the answer that the stopped text belongs to. */
export function isPartialNotDuplicated(partial: StoppedPartial, messages: Message[]): boolean {
  const opening = partial.text.trim().slice(0, 40);
  const later = messages.slice(messages.findIndex(({ id }) => id === partial.afterId) + 1);
  return !later.some(({ role, kind, turnId, text }) => {
    if (role !== 'bot' || kind !== 'text' || text.trim() === '') return false;
    const isSameTurn = partial.turnId !== undefined && partial.turnId === turnId;
    return isSameTurn || (opening !== '' && text.trim().startsWith(opening));
  });
}
