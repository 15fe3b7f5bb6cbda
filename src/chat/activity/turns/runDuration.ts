import type { Message } from '../../../engine/records/types';

/** How long a run of steps took: from what stands before it in the same turn to its last step. */
export function runDuration(messages: Message[], run: Message[]): number {
  const [first, last] = [run[0], run.at(-1)];
  if (!first || !last) return 0;
  const before = messages[messages.indexOf(first) - 1];
  const isSameWork = before && (before.role === 'user' || before.turnId === first.turnId);
  return Math.max(0, last.at - (isSameWork ? before.at : first.at));
}
