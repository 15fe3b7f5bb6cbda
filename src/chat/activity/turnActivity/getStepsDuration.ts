import type { Message } from '../../../engine/records/types';

/**
 * Returns the milliseconds from the message before the steps, if it belongs to the same turn, to
 * the last step.
 */
export function getStepsDuration(messages: Message[], steps: Message[]): number {
  const [first, last] = [steps[0], steps.at(-1)];
  if (!first || !last) return 0;
  const before = messages[messages.indexOf(first) - 1];
  const isSameTurn = before && (before.role === 'user' || before.turnId === first.turnId);
  return Math.max(0, last.at - (isSameTurn ? before.at : first.at));
}
