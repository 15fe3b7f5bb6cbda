import { runToEnd } from './runToEnd';

interface Linked {
  id: string;
  parentId?: string | null | undefined;
}

/** Like `placeAfterParents()`, with a pause after each message. */
export function* placeInSteps<Item extends Linked>(messages: Item[]): Generator<undefined, Item[]> {
  const missing = new Set<unknown>(messages.map(({ id }) => id));
  const waiting = new Map<unknown, Item[]>();
  const placed: Item[] = [];
  const next = messages.toReversed();
  for (let message = next.pop(); message; message = next.pop()) {
    yield;
    const { id, parentId } = message;
    if (missing.has(parentId)) {
      const siblings = waiting.get(parentId);
      if (siblings) siblings.push(message);
      else waiting.set(parentId, [message]);
      continue;
    }
    missing.delete(id);
    placed.push(message);
    for (const child of waiting.get(id)?.reverse() ?? []) next.push(child);
    waiting.delete(id);
  }
  // Only messages whose parents form a circle still wait.
  return [...placed, ...[...waiting.values()].flat()];
}

/**
 * Moves each message that stands before its parent to the place after it. The order of all others
 * stays.
 */
export const placeAfterParents = <Item extends Linked>(messages: Item[]): Item[] =>
  runToEnd(placeInSteps(messages));
