import type { Message } from '../../../engine/records/types';

/**
 * Returns how many milliseconds the steps took. The time starts with the message before the first
 * step if that message belongs to the same turn.
 */
export function getStepsDuration(messages: Message[], steps: Message[]): number {
  const [first, last] = [steps[0], steps.at(-1)];
  if (!first || !last) return 0;
  const before = messages[messages.indexOf(first) - 1];
  const isSameTurn = before && (before.role === 'user' || before.turnId === first.turnId);
  return Math.max(0, last.at - (isSameTurn ? before.at : first.at));
}
