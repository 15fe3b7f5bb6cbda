import { readBranch } from '../../homes/threads/history';
import { findThread } from '../../homes/threads/threads';
import { tellOfMemory } from './tellOfMemory';
import type { Turn } from './turn';

interface Recalled {
  /** Stands before the conversation. */
  memory: string;
  /** What was noted since then, by the question with which it is told. */
  news: Map<string, string>;
}

interface Told extends Recalled {
  /** The memory with all its news. */
  whole: string;
  questionId: string | undefined;
  usedAt: number;
}

/** Makers forget a conversation after an hour at the latest; then the memory may stand there anew. */
const KNOWN_FOR = 3600_000;
const MAX_NEWS = 3000;

/** The memory as each conversation was told it. */
const known = new Map<string, Told>();

/** What a text has more than before; null when something is gone as well. */
function addedTo(before: string, now: string): string | null {
  const [old, fresh] = [new Set(before.split('\n')), now.split('\n')];
  const isWhole = [...old].every((line) => fresh.includes(line));
  return isWhole ? fresh.filter((line) => !old.has(line)).join('\n') : null;
}

/** What the bot knows: as the conversation was told it first, and what was noted since. A change at the
 * beginning makes the maker of the model read all that follows anew, so only a correction is worth it.
 * News come with the next question and stay there: behind the result of a tool a model takes them for
 * the question. */
export function recall(turn: Turn, contextWindow: number): Recalled {
  const { w, botId, threadId } = turn;
  const usedAt = w.clock.now();
  for (const [one, told] of known) if (usedAt - told.usedAt > KNOWN_FOR) known.delete(one);
  const { contextFrom } = findThread(w, threadId).settings;
  const place = [botId, threadId, contextFrom, contextWindow].join(' ');
  const whole = tellOfMemory(turn, contextWindow);
  const questions = readBranch(w, threadId).filter(({ role }) => role === 'user');
  const questionId = questions.at(-1)?.id;

  const before = known.get(place);
  const isThere = (id: string) => questions.some((question) => question.id === id);
  const isKnown = before && [...before.news.keys()].every(isThere);
  const fresh = isKnown ? addedTo(before.whole, whole) : null;
  const isNear = before && fresh !== null && whole.length - before.memory.length <= MAX_NEWS;
  const told = isNear ? before : { memory: whole, news: new Map<string, string>(), whole };
  if (isNear && fresh && questionId && questionId !== before.questionId) {
    told.news.set(questionId, fresh);
    told.whole = whole;
  }
  known.set(place, { ...told, questionId, usedAt });
  return told;
}
