import type { Message } from '../../../engine/records/types';
import { plainSnippet } from './plainSnippet';

export interface OutlineItem {
  id: string;
  label: string;
  /** The message's place in the thread. */
  index: number;
  at?: number;
}

const spokenKinds = ['message', 'text', 'chat'];
const fewestItems = 5;

/** The questions of a thread, as its table of contents. */
export const outlineItems = (messages: Message[]): OutlineItem[] =>
  messages.flatMap(({ id, role, kind, text, at }, index) => {
    if (role !== 'user' || (kind && !spokenKinds.includes(kind))) return [];
    const label = plainSnippet(text);
    return label ? [{ id, label, index, at }] : [];
  });

export const isOutlineOffered = (items: OutlineItem[]): boolean => items.length >= fewestItems;

export const outlineMode = (width: number): 'rail' | 'button' =>
  width >= 1024 ? 'rail' : 'button';

/** Where an entry stands on the rail, from 0 at the top to 1 at the bottom. */
export const outlineProgress = (position: number, count: number): number =>
  count <= 1 ? 0.5 : position / (count - 1);

/** The entry that the reader has reached: the last one above the upper third of the feed. */
export function activeOutlineItem(
  mounted: { id: string; top: number }[],
  feedTop: number,
  feedHeight: number,
): string | null {
  const threshold = feedTop + feedHeight / 3;
  const reached = mounted.findLast(({ top }) => top <= threshold);
  return (reached ?? mounted[0])?.id ?? null;
}
