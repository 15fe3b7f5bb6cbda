import { readBranch } from '../../workspaces/threads/threadContext';
import { requireThread } from '../../workspaces/threads/threads';
import { formatMemory, LATEST_FACTS } from './formatMemory';
import type { Turn } from './turn';

interface AddedNote {
  text: string;
  /** The text of the whole memory at that time. */
  whole: string;
}

export interface RecalledMemory {
  /** The text for the system prompt. */
  memory: string;
  /**
   * The notes that were added after the first request. The key is the id of the question with
   * which they are sent.
   */
  addedNotes: Map<string, AddedNote>;
}

interface CachedMemory extends RecalledMemory {
  questionId: string | undefined;
  usedAt: number;
}

/**
 * In milliseconds. Providers drop their cache after an hour at the latest, so a new system prompt
 * then costs nothing extra.
 */
const CACHE_LIFETIME = 3600_000;
const MAX_ADDED_LENGTH = 3000;

/** The memory as it was sent in each conversation. */
const cache = new Map<string, CachedMemory>();

/**
 * Returns what was added to the memory, or null if lines were changed or removed. The latest facts,
 * with which the memory begins, are left out if their notes follow.
 */
function findAddedLines(before: string, now: string): string | null {
  const [old, fresh] = [new Set(before.split('\n')), now.split('\n')];
  if (![...old].every((line) => fresh.includes(line))) return null;
  const notes = fresh.slice(now.startsWith(LATEST_FACTS) ? fresh.indexOf('') : 0);
  // A latest fact names its note after the line, unless it is the main note.
  const isInNotes = (fact: string) =>
    notes.some((line) => fact === line || fact.startsWith(`${line} (memory/`));
  const latest = fresh.slice(0, -notes.length).filter((line) => line !== LATEST_FACTS);
  return [...latest.filter((fact) => !isInNotes(fact)), ...notes]
    .filter((line) => !old.has(line))
    .join('\n')
    .trim();
}

/**
 * Returns the memory for the prompt. The system prompt keeps the text of the first request,
 * because a change invalidates the provider's cache. Added notes are sent with the next question
 * instead: after a tool result, models mistake them for a question. Corrections do update the
 * system prompt.
 */
export function recallMemory(turn: Turn, contextWindow: number): RecalledMemory {
  const { w, botId, threadId } = turn;
  const usedAt = w.clock.now();
  for (const [one, entry] of cache) if (usedAt - entry.usedAt > CACHE_LIFETIME) cache.delete(one);
  const { contextFrom } = requireThread(w, threadId).settings;
  const key = [botId, threadId, contextFrom, contextWindow].join(' ');
  const whole = formatMemory(turn, contextWindow);
  const questions = readBranch(w, threadId).filter(({ role }) => role === 'user');
  const questionId = questions.at(-1)?.id;

  const before = cache.get(key);
  // Other versions of the conversation have notes of their own.
  const latest = questions.findLast(({ id }) => before?.addedNotes.has(id));
  const known = before?.addedNotes.get(latest?.id ?? '')?.whole ?? before?.memory ?? '';
  const added = findAddedLines(known, whole);
  const isReusable =
    before && added !== null && whole.length - before.memory.length <= MAX_ADDED_LENGTH;
  const entry = isReusable ? before : { memory: whole, addedNotes: new Map<string, AddedNote>() };
  if (isReusable && added && questionId && questionId !== before.questionId)
    entry.addedNotes.set(questionId, { text: added, whole });
  cache.set(key, { ...entry, questionId, usedAt });
  return entry;
}
