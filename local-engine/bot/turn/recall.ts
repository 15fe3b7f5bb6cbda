import { findThread } from '../../homes/threads/threads';
import { tellOfMemory } from './tellOfMemory';
import type { Turn } from './turn';

interface Recalled {
  /** Stands before the conversation. */
  memory: string;
  /** What has changed since; stands after it. */
  news: string;
}

/** Makers forget a conversation after an hour at the latest; then the memory may stand there anew. */
const KNOWN_FOR = 3600_000;
const MAX_NEWS = 3000;

/** The memory as each conversation was told it. */
const told = new Map<string, { text: string; usedAt: number }>();

/** What a text has more than before; null when something is gone as well. */
export function addedTo(before: string, now: string): string | null {
  const [old, fresh] = [new Set(before.split('\n')), now.split('\n')];
  const isWhole = [...old].every((line) => fresh.includes(line));
  return isWhole ? fresh.filter((line) => !old.has(line)).join('\n') : null;
}

/** What the bot knows: as the conversation has told it so far, and what it has noted since. A change
 * at the beginning makes the maker of the model read all that follows anew, so only a correction is
 * worth it. */
export function recall(turn: Turn, contextWindow: number): Recalled {
  const { w, threadId } = turn;
  const at = w.clock.now();
  for (const [one, { usedAt }] of told) if (at - usedAt > KNOWN_FOR) told.delete(one);
  const place = [threadId, findThread(w, threadId).settings.contextFrom, contextWindow].join(' ');
  const now = tellOfMemory(turn, contextWindow);
  const known = told.get(place)?.text;
  const news = known === undefined ? null : addedTo(known, now);
  const isNear = known !== undefined && news !== null && news.length <= MAX_NEWS;
  const memory = isNear ? known : now;
  told.set(place, { text: memory, usedAt: at });
  return { memory, news: isNear && news ? `New in your notes:\n${news}` : '' };
}
