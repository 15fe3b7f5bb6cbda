/*
 * Answers a search over thread titles, notes, skills, stopped answers and messages. The query text
 * is turned into one or more readings, each a list of words, and the first reading that finds
 * something gives the answer. Messages come in pages: `next` carries the reading and the message
 * to go on before, and a later call with it as `after` searches messages alone. When no reading
 * finds anything, words may be divided between a thread's title and its messages.
 */
import { findMatch, readQuery } from '../../../src/i18n/markMatches';
import { notFound } from '../../base/http/refusal';
import type { Workspace } from '../../context';
import { type Bot, listBots } from '../bots/bots';
import type { SearchQuery } from './query';
import { searchNotes, searchSkills } from './searchKnowledge';
import { searchMessages } from './searchMessages';
import { searchStopped } from './searchStopped';
import { describePlace, listFoundThreads } from './threadRows';

/** Where the search among the messages goes on: in which reading of the query, before which one. */
interface Place {
  reading: number;
  before: number;
}

const writePlace = ({ reading, before }: Place) => `${reading}.${before}`;

/**
 * "1.512" becomes reading 1, before 512. A missing part turns into NaN and is refused like any
 * other part that is no whole number.
 */
function readPlace(text: string): Place {
  const [reading = Number.NaN, before = Number.NaN] = text.split('.').map(Number);
  if (!Number.isSafeInteger(reading) || !Number.isSafeInteger(before)) throw notFound('page');
  return { reading, before };
}

function searchThreads(w: Workspace, bots: Map<string, Bot>, words: string[], query: SearchQuery) {
  return listFoundThreads(w, query).flatMap((row) => {
    // A title is withheld however recent the `since` of its thread is; for messages `since` draws
    // the line.
    const isLeftOut = query.leftOut?.some(({ threadId }) => threadId === row.threadId);
    if (isLeftOut || !findMatch(row.threadTitle, words)) return [];
    const place = describePlace(bots, query, row);
    if (!place) return [];
    return [{ ...place, id: `thread:${row.threadId}`, type: 'thread', title: row.threadTitle }];
  });
}

const newestThreads = 20;

/** Messages that hold what the title of their thread lacks of the query. */
function searchAcross(w: Workspace, bots: Map<string, Bot>, words: string[], query: SearchQuery) {
  // For "paris budget" and a thread titled "Paris trip", only "budget" is sought in its messages.
  // Titles with none or all of the words are dropped, since the searches before this one covered
  // them.
  return listFoundThreads(w, query)
    .map(({ threadId, threadTitle }) => ({
      threadId,
      missing: words.filter((word) => !findMatch(threadTitle, [word])),
    }))
    .filter(({ missing }) => missing.length > 0 && missing.length < words.length)
    .slice(0, newestThreads)
    .flatMap(
      ({ threadId, missing }) => searchMessages(w, bots, missing, { ...query, threadId }).hits,
    )
    .slice(0, query.limit);
}

function findAll(w: Workspace, bots: Map<string, Bot>, words: string[], query: SearchQuery) {
  const { scope, limit } = query;
  // Titles and notes leave room for the messages.
  const few = scope === 'all' ? Math.ceil(limit / 4) : limit;
  const has = (one: typeof scope) => scope === 'all' || scope === one;
  const others = [
    ...(has('threads') ? searchThreads(w, bots, words, query).slice(0, few) : []),
    ...(has('memory') ? searchNotes(w, bots, words, query).slice(0, few) : []),
    ...(has('memory') && query.withSkills ? searchSkills(w, bots, words, query).slice(0, few) : []),
  ].slice(0, limit);
  if (!has('messages')) return { results: others, next: undefined };
  const stopped = searchStopped(w, bots, words, query).slice(
    0,
    Math.min(few, limit - others.length),
  );
  // With scope 'all' and a limit of 20, `few` is 5: titles and notes take at most 10, stopped
  // answers 5, and messages get at least 5. Should skills fill 5 more, the limit here is 0; the
  // message search then returns no hits but still a `next` from which they can be read.
  const room = { ...query, limit: limit - others.length - stopped.length };
  const { hits, next } = searchMessages(w, bots, words, room);
  // Both lists are sorted on their own, so they are merged by time.
  const said = [...stopped, ...hits].toSorted((one, other) => other.updatedAt - one.updatedAt);
  return { results: [...others, ...(stopped.length > 0 ? said : hits)], next };
}

/**
 * Looks for all words of the query, also in the middle of others; what is newest comes first. What
 * is nowhere written like this may have been meant in the other alphabet.
 */
export function search(w: Workspace, query: SearchQuery) {
  const start = performance.now();
  const bots = new Map(listBots(w).map((bot) => [bot.id, bot]));
  const readings = readQuery(query.text);
  const answer = (results: object[], reading: number, before: number | undefined) => ({
    results,
    totalReturned: results.length,
    tookMs: performance.now() - start,
    ...(before !== undefined && { next: writePlace({ reading, before }) }),
  });
  if (query.after) {
    const { reading, before } = readPlace(query.after);
    // The readings are made anew from the text, so a follow-up call must send the same query text
    // for the number to mean the same words.
    const words = readings[reading];
    if (!words) throw notFound('page');
    const { hits, next } = searchMessages(w, bots, words, query, before);
    return answer(hits, reading, next);
  }
  for (const [reading, words] of readings.entries()) {
    const { results, next } = findAll(w, bots, words, query);
    if (results.length > 0) return answer(results, reading, next);
  }
  const isAboutMessages = query.scope === 'all' || query.scope === 'messages';
  const [typed = []] = readings;
  return answer(isAboutMessages ? searchAcross(w, bots, typed, query) : [], 0, undefined);
}
