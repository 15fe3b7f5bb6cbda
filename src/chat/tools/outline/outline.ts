import type { Message } from '../../../engine/records/types';
import { plainSnippet } from './plainSnippet';

export interface OutlineItem {
  id: string;
  label: string;
  /** The index of the message in the thread. */
  index: number;
  at?: number;
}

const textKinds = ['message', 'text', 'chat'];
const MIN_ITEMS = 5;

/** Returns the questions of a thread as its table of contents. */
export const outlineItems = (messages: Message[]): OutlineItem[] =>
  messages.flatMap(({ id, role, kind, text, at }, index) => {
    if (role !== 'user' || (kind && !textKinds.includes(kind))) return [];
    const label = plainSnippet(text);
    return label ? [{ id, label, index, at }] : [];
  });

export const isOutlineUseful = (items: OutlineItem[]): boolean => items.length >= MIN_ITEMS;

export const outlineMode = (width: number): 'rail' | 'button' =>
  width >= 1024 ? 'rail' : 'button';

/** Returns the position of an entry on the rail, from 0 (top) to 1 (bottom). */
export const outlineProgress = (position: number, count: number): number =>
  count <= 1 ? 0.5 : position / (count - 1);

/**
 * Returns the id of the entry that the reader has reached. This is the last one above the first
 * third of the feed.
 */
export function activeOutlineItem(
  rendered: { id: string; top: number }[],
  feedTop: number,
  feedHeight: number,
): string | null {
  const threshold = feedTop + feedHeight / 3;
  const reached = rendered.findLast(({ top }) => top <= threshold);
  return (reached ?? rendered[0])?.id ?? null;
}
