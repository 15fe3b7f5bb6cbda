import { includesAllWords, parseSearchQuery } from '../../../src/i18n/highlightMatches';
import { calculateInSteps } from '../../base/database/runInSteps';
import { notFound } from '../../base/http/apiError';
import type { Workspace } from '../../context';
import { type Bot, listBots } from '../bots/bots';
import { searchMessages } from './searchMessages';
import { searchNotes, searchSkills } from './searchNotesAndSkills';
import { MAX_QUERY_LENGTH, type SearchQuery } from './searchQuery';
import { searchStoppedAnswers } from './searchStoppedAnswers';
import { describeThreadHit, listSearchableThreads } from './searchThreads';

/**
 * The position at which a search among messages continues. `reading` is the number of the
 * searched variant of the query: as typed, in Cyrillic or in Latin letters. `before` is the
 * sequence number of the last message found.
 */
interface SearchCursor {
  reading: number;
  before: number;
}

const formatCursor = ({ reading, before }: SearchCursor) => `${reading}.${before}`;

function parseCursor(text: string): SearchCursor {
  const [reading = Number.NaN, before = Number.NaN] = text.split('.').map(Number);
  if (!Number.isSafeInteger(reading) || !Number.isSafeInteger(before)) throw notFound('page');
  return { reading, before };
}

function searchThreads(
  w: Workspace,
  bots: Map<string, Bot>,
  words: string[],
  query: SearchQuery,
  limit: number,
) {
  const hits = [];
  for (const row of listSearchableThreads(w, query)) {
    if (hits.length >= limit) break;
    const isExcluded = query.leftOut?.some(({ threadId }) => threadId === row.threadId);
    if (isExcluded || !includesAllWords(row.threadTitle, words)) continue;
    const threadHit = describeThreadHit(bots, query, row);
    if (!threadHit) continue;
    const { threadId, threadTitle: title } = row;
    hits.push({ ...threadHit, id: `thread:${threadId}`, type: 'thread', title });
  }
  return hits;
}

const MAX_THREADS = 20;

/**
 * Finds messages for queries that name both a thread and something in it: some of the words are
 * in the title of the thread, and all others in the message.
 */
function searchTitlesWithMessages(
  w: Workspace,
  bots: Map<string, Bot>,
  words: string[],
  query: SearchQuery,
) {
  return listSearchableThreads(w, query)
    .map(({ threadId, threadTitle }) => ({
      threadId,
      missing: words.filter((word) => !includesAllWords(threadTitle, [word])),
    }))
    .filter(({ missing }) => missing.length > 0 && missing.length < words.length)
    .slice(0, MAX_THREADS)
    .flatMap(
      ({ threadId, missing }) => searchMessages(w, bots, missing, { ...query, threadId }).hits,
    )
    .slice(0, query.limit);
}

function* findAll(
  w: Workspace,
  bots: Map<string, Bot>,
  words: string[],
  query: SearchQuery,
): Generator<void, { results: object[]; next: number | undefined }> {
  const { scope, limit } = query;
  // Titles and notes must leave room for messages in the results.
  const maxOthers = scope === 'all' ? Math.ceil(limit / 4) : limit;
  const has = (one: typeof scope) => scope === 'all' || scope === one;
  const others = [
    ...(has('threads') ? searchThreads(w, bots, words, query, maxOthers) : []),
    ...(has('memory') ? yield* searchNotes(w, bots, words, query, maxOthers) : []),
    ...(has('memory') && query.withSkills
      ? yield* searchSkills(w, bots, words, query, maxOthers)
      : []),
  ].slice(0, limit);
  if (!has('messages')) return { results: others, next: undefined };
  const stopped = searchStoppedAnswers(w, bots, words, query).slice(
    0,
    Math.min(maxOthers, limit - others.length),
  );
  const messageQuery = { ...query, limit: limit - others.length - stopped.length };
  const { hits, next } = searchMessages(w, bots, words, messageQuery);
  const messages = [...stopped, ...hits].toSorted((one, other) => other.updatedAt - one.updatedAt);
  return { results: [...others, ...(stopped.length > 0 ? messages : hits)], next };
}

interface SearchResponse {
  results: object[];
  totalReturned: number;
  tookMs: number;
  next?: string;
}

/**
 * Finds entries that contain all words of the query, also within longer words, newest first. If
 * there are none, the query is tried again in the other alphabet, Latin or Cyrillic.
 */
function* searchInSteps(w: Workspace, query: SearchQuery): Generator<void, SearchResponse> {
  const start = performance.now();
  const bots = new Map(listBots(w).map((bot) => [bot.id, bot]));
  const readings = parseSearchQuery(query.text.slice(0, MAX_QUERY_LENGTH));
  const createResponse = (
    results: object[],
    reading: number,
    before: number | undefined,
  ): SearchResponse => ({
    results,
    totalReturned: results.length,
    tookMs: performance.now() - start,
    ...(before !== undefined && { next: formatCursor({ reading, before }) }),
  });
  if (query.after) {
    const { reading, before } = parseCursor(query.after);
    const words = readings[reading];
    if (!words) throw notFound('page');
    const { hits, next } = searchMessages(w, bots, words, query, before);
    return createResponse(hits, reading, next);
  }
  for (const [reading, words] of readings.entries()) {
    const { results, next } = yield* findAll(w, bots, words, query);
    if (results.length > 0) return createResponse(results, reading, next);
  }
  const isAboutMessages = query.scope === 'all' || query.scope === 'messages';
  const [typed = []] = readings;
  return createResponse(
    isAboutMessages ? searchTitlesWithMessages(w, bots, typed, query) : [],
    0,
    undefined,
  );
}

export const search = (w: Workspace, query: SearchQuery): Promise<SearchResponse> =>
  calculateInSteps(searchInSteps(w, query));

/** Searches only messages, without a pause. */
export function searchMessagesAtOnce(
  w: Workspace,
  query: Omit<SearchQuery, 'scope'>,
): SearchResponse {
  const work = searchInSteps(w, { ...query, scope: 'messages' });
  for (;;) {
    const { done, value } = work.next();
    if (done) return value;
  }
}
