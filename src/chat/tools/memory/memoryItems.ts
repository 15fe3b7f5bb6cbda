import type { BotMemory } from '../../../engine/endpoints/memory';

/** A fact or a note that a bot remembers. */
export interface MemoryItem {
  id: string;
  text: string;
  source: 'note' | 'topic';
}

const listLine = /^\s*(?:[-*•]|\d+[.)])\s+(.*)$/;

/**
 * Returns the list items of the bot's main note and the names of its other notes, without
 * duplicates.
 */
export function memoryItemsFromNote(
  memory: Pick<BotMemory, 'text' | 'topics'> | null,
  limit = 60,
): MemoryItem[] {
  const items = new Map<string, MemoryItem>();
  const add = (text: string, source: MemoryItem['source'], id = `n${items.size}`) => {
    if (items.size < limit && !items.has(text)) items.set(text, { id, text, source });
  };
  for (const line of memory?.text.split(/\r?\n/) ?? []) {
    const text = listLine.exec(line)?.[1]?.replaceAll('**', '').replace(/\s+/g, ' ').trim();
    if (text && text.length >= 3) add(text, 'note');
  }
  for (const { name, path } of memory?.topics ?? []) {
    const text = (name || path).trim();
    if (text) add(text, 'topic', `t:${path}`);
  }
  return [...items.values()];
}
