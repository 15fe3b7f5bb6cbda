interface Linked {
  id: string;
  parentId?: string | null | undefined;
}

/**
 * Moves each message that stands before its parent to the place after it. The order of all others
 * stays.
 */
export function placeAfterParents<Item extends Linked>(messages: Item[]): Item[] {
  const missing = new Set<unknown>(messages.map(({ id }) => id));
  const waiting = new Map<unknown, Item[]>();
  const placed: Item[] = [];
  const next = messages.toReversed();
  for (let message = next.pop(); message; message = next.pop()) {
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
