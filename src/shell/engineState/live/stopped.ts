import { type DeviceStorage, readJson } from '../../../engine/deviceStorage';
import { isRecord } from '../../../engine/records/coerce';
import type { Message, MessagePage, StoppedAnswer } from '../../../engine/records/types';
import type { StoppedPartial } from '../types';

export const STOPPED_KEY = 'tolva.stopped-answers';

/** An engine may forget what it wrote until it was stopped, so the tab keeps it through a reload. */
export function readPartials(storage: DeviceStorage): StoppedPartial[] {
  const stored = readJson(storage, STOPPED_KEY);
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

export const MOST_PARTIALS = 20;

/** Takes over what was stopped elsewhere, or before this tab was open. */
export function takeStopped(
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
  return [...partials, ...added].sort((one, other) => one.at - other.at).slice(-MOST_PARTIALS);
}

/** False once the engine delivered the answer that the partial stands for. */
export function isPartialNotDuplicated(partial: StoppedPartial, messages: Message[]): boolean {
  const opening = partial.text.trim().slice(0, 40);
  const later = messages.slice(messages.findIndex(({ id }) => id === partial.afterId) + 1);
  return !later.some(({ role, kind, turnId, text }) => {
    if (role !== 'bot' || kind !== 'text' || text.trim() === '') return false;
    const isSameTurn = partial.turnId !== undefined && partial.turnId === turnId;
    return isSameTurn || (opening !== '' && text.trim().startsWith(opening));
  });
}
