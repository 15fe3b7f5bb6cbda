import { findMatch, markMatches, readQuery } from '../../../src/i18n/markMatches';
import { notFound } from '../../base/http/refusal';
import type { Workspace } from '../../context';
import type { MessageRecord } from '../../wire';
import { type Bot, listBots } from '../bots/bots';
import { isLog } from '../memory/memory';
import { withoutHead } from '../skills/skillText';
import { withFileNames } from './attachments';
import type { ThreadSettings } from './threads';

export const searchScopes = ['all', 'threads', 'messages', 'memory'] as const;

/** A conversation outside the home, in which whoever searches is a member at this moment. */
export interface SoughtRoom {
  id: string;
  threadId: string;
  /** How its members see a message; nothing where they do not. */
  find(messageId: string): { id: string; authorName: string } | undefined;
}

export interface SearchQuery {
  text: string;
  scope: (typeof searchScopes)[number];
  withoutRoutines: boolean;
  /** Also chats that somebody has put away. */
  withArchive?: boolean;
  limit: number;
  botId?: string;
  threadId?: string;
  /** Threads from which nothing is wanted that was said since a message, nor their titles. */
  leftOut?: { threadId: string; since: number }[];
  rooms?: SoughtRoom[];
  /** Goes on behind an earlier answer, whose `next` this is: with its messages alone. */
  after?: string;
}

/** Where the search among the messages goes on: in which reading of the query, before which one. */
interface Place {
  reading: number;
  before: number;
}

const writePlace = ({ reading, before }: Place) => `${reading}.${before}`;

function readPlace(text: string): Place {
  const [reading = Number.NaN, before = Number.NaN] = text.split('.').map(Number);
  if (!Number.isSafeInteger(reading) || !Number.isSafeInteger(before)) throw notFound('page');
  return { reading, before };
}

/** One index holds runs of three letters, wherever they stand. Shorter words are found in the other
 * one, by how words begin. */
const shortestRun = 3;
const newestMessages = 2_000;
const pageSize = 100;

interface ThreadRow {
  threadId: string;
  threadTitle: string;
  botId: string;
  updatedAt: number;
  settings: string;
  isPutAway: 0 | 1;
}

interface MessageRow extends ThreadRow {
  seq: number;
  id: string;
  at: number;
  record: string;
}

interface NoteRow {
  botId: string;
  path: string;
  text: string;
  modifiedAt: number;
}

/** The earlier runs of a routine and chats from another assistant go into the archive by themselves,
 * to be looked up there. Other chats were put away by their user. */
const isPutAway = `(t.archivedAt > 0 AND t.record ->> '$.automation' IS NOT 1
  AND t.record ->> '$.importedFrom' IS NULL)`;
const threadColumns = `t.id AS threadId, t.title AS threadTitle, t.botId, t.updatedAt,
  t.record AS settings, ${isPutAway} AS isPutAway`;
/** Its one value says whether chats that were put away count too. */
const isListed = `(t.archivedAt IS NULL OR t.record ->> '$.importedFrom' IS NOT NULL
  OR (? AND ${isPutAway}))`;
/** What the earlier runs of a routine said is looked up too. Their title is the same for all and finds
 * none of them. */
const isReadable = `(${isListed} OR (t.archivedAt > 0 AND t.record ->> '$.automation' IS 1))`;
/** In the own home, or in one of the rooms. */
const isReached = '(t.accountId = ? OR t.id IN (SELECT value FROM json_each(?)))';
const threadIdsOf = (rooms: SoughtRoom[]) => JSON.stringify(rooms.map(({ threadId }) => threadId));
const isMeant = `${isReached}
  AND (? IS NULL OR t.botId = ?) AND (? IS NULL OR t.id = ?)
  AND (? = 0 OR t.record ->> '$.automation' IS NOT 1)`;

function threadValues(w: Workspace, query: SearchQuery) {
  const [bot, thread] = [query.botId ?? null, query.threadId ?? null];
  const isWanted = [query.withoutRoutines, query.withArchive].map((wish) => (wish ? 1 : 0));
  return [w.accountId, threadIdsOf(query.rooms ?? []), bot, bot, thread, thread, ...isWanted];
}

const findRoom = ({ rooms }: SearchQuery, { threadId }: ThreadRow) =>
  rooms?.find((room) => room.threadId === threadId);

/** Where a hit stands: in a room, or in a thread of a bot that is still there. */
function describePlace(bots: Map<string, Bot>, query: SearchQuery, row: ThreadRow) {
  const room = findRoom(query, row);
  const bot = bots.get(row.botId);
  if (room) {
    const { threadId, threadTitle, updatedAt } = row;
    return {
      roomId: room.id,
      threadId,
      threadTitle,
      updatedAt,
      isMainThread: false as const,
      score: 0,
    };
  }
  if (!bot) return undefined;
  const { automation, pinned }: ThreadSettings = JSON.parse(row.settings);
  return {
    botId: bot.id,
    botName: bot.settings.name,
    threadId: row.threadId,
    threadTitle: row.threadTitle,
    isCron: automation === true,
    isPinned: pinned === true,
    isMainThread: row.threadId === bot.threadId,
    ...(row.isPutAway && { isPutAway: true }),
    updatedAt: row.updatedAt,
    score: 0,
  };
}

const listThreads = (w: Workspace, query: SearchQuery): ThreadRow[] =>
  w.db.all(
    `SELECT ${threadColumns} FROM threads t WHERE ${isMeant} AND ${isListed}
      ORDER BY t.updatedAt DESC`,
    ...threadValues(w, query),
  );

function searchThreads(w: Workspace, bots: Map<string, Bot>, words: string[], query: SearchQuery) {
  return listThreads(w, query).flatMap((row) => {
    const isLeftOut = query.leftOut?.some(({ threadId }) => threadId === row.threadId);
    if (isLeftOut || !findMatch(row.threadTitle, words)) return [];
    const place = describePlace(bots, query, row);
    if (!place) return [];
    return [{ ...place, id: `thread:${row.threadId}`, type: 'thread', title: row.threadTitle }];
  });
}

/** The messages of one thread or bot, so that all others are passed over unread. */
function narrow({ threadId, botId }: SearchQuery): [sql: string, id: string] | null {
  if (threadId) return ['SELECT seq FROM messages WHERE threadId = ?', threadId];
  const ofBot = `SELECT own.seq FROM threads CROSS JOIN messages own ON own.threadId = threads.id
    WHERE threads.botId = ?`;
  return botId ? [ofBot, botId] : null;
}

/** Messages that may match, from the newest back. Only the pages that are asked for are read. */
function* readMessages(
  w: Workspace,
  words: string[],
  query: SearchQuery,
  before: number,
): Generator<MessageRow> {
  const runs = words.filter((word) => word.length >= shortestRun).map((word) => `"${word}"`);
  const starts = words.filter((word) => word.length < shortestRun).map((word) => `"${word}"*`);
  const [index, other] = runs.length > 0 ? ['messageIndex', 'wordIndex'] : ['wordIndex', ''];
  const matches = [runs, starts].filter((some) => some.length > 0);
  const isBoth = matches.length > 1;
  const [place, placeId] = narrow(query) ?? [];
  const sql = `SELECT m.seq, m.id, m.at, m.record, ${threadColumns}
    FROM ${index} i CROSS JOIN messages m ON m.seq = i.rowid
    CROSS JOIN threads t ON t.id = m.threadId
    WHERE i.rowid < ? AND ${index} MATCH ?
      ${isBoth ? `AND +i.rowid IN (SELECT rowid FROM ${other} WHERE ${other} MATCH ?)` : ''}
      ${place ? `AND +i.rowid IN (${place})` : ''} AND ${isMeant} AND ${isReadable}
    ORDER BY i.rowid DESC LIMIT ${pageSize}`;
  const values = [
    ...matches.map((some) => some.join(' AND ')),
    ...(placeId ? [placeId] : []),
    ...threadValues(w, query),
  ];
  let last = before;
  for (let read = 0; read < newestMessages; read += pageSize) {
    const rows = w.db.all<MessageRow>(sql, last, ...values);
    yield* rows;
    if (rows.length < pageSize) return;
    last = rows.at(-1)?.seq ?? 0;
  }
}

/** As many as there is room for, and before which one the search goes on, if there may be more. */
function searchMessages(
  w: Workspace,
  bots: Map<string, Bot>,
  words: string[],
  query: SearchQuery,
  before = Number.MAX_SAFE_INTEGER,
) {
  const hits = [];
  let [lastHit, lastRead, read] = [before, before, 0];
  for (const row of readMessages(w, words, query, before)) {
    read += 1;
    lastRead = row.seq;
    const isLeftOut = ({ threadId, since }: { threadId: string; since: number }) =>
      threadId === row.threadId && row.seq >= since;
    if (query.leftOut?.some(isLeftOut)) continue;
    const message: MessageRecord = JSON.parse(row.record);
    const { role, kind, card } = message;
    const whole = [withFileNames(message), card?.title, card?.subtitle].filter(Boolean).join('\n');
    if (!findMatch(whole, words)) continue;
    const place = describePlace(bots, query, row);
    const room = findRoom(query, row);
    const seen = kind === 'text' ? room?.find(row.id) : undefined;
    if (!place || (room && !seen)) continue;
    if (hits.length >= query.limit) return { hits, next: lastHit };
    lastHit = row.seq;
    hits.push({
      ...place,
      ...(seen && { botName: seen.authorName }),
      id: `message:${row.id}`,
      type: 'message',
      messageId: seen?.id ?? row.id,
      role,
      title: place.isMainThread ? place.botName : place.threadTitle,
      snippet: markMatches(whole, words),
      updatedAt: row.at,
    });
  }
  return { hits, next: read < newestMessages ? undefined : lastRead };
}

function searchNotes(w: Workspace, bots: Map<string, Bot>, words: string[], query: SearchQuery) {
  if (query.threadId) return [];
  const rows = w.db.all<NoteRow>(
    `SELECT botId, path, text, modifiedAt FROM notes
      WHERE botId IN (SELECT id FROM bots WHERE accountId = ?) AND (? IS NULL OR botId = ?)
      ORDER BY modifiedAt DESC`,
    w.accountId,
    query.botId ?? null,
    query.botId ?? null,
  );
  return rows.flatMap(({ botId, path, text, modifiedAt }) => {
    const bot = bots.get(botId);
    // What the log of a day quotes is found where it was said.
    const isQuote = query.scope === 'all' && isLog(path);
    if (!bot || isQuote || !findMatch(`${path}\n${text}`, words)) return [];
    return [
      {
        id: `memory:${botId}:${path}`,
        type: 'memory',
        botId,
        botName: bot.settings.name,
        memoryPath: path,
        title: path,
        snippet: markMatches(text, words),
        updatedAt: modifiedAt,
        score: 0,
      },
    ];
  });
}

/** What bots have learned, whether it is switched on or not: documents of imported projects lie there. */
function searchSkills(w: Workspace, bots: Map<string, Bot>, words: string[], query: SearchQuery) {
  if (query.threadId) return [];
  const rows = w.db.all<{ botId: string; name: string; text: string }>(
    `SELECT botId, name, text FROM skills
      WHERE botId IN (SELECT id FROM bots WHERE accountId = ?) AND (? IS NULL OR botId = ?)
      ORDER BY name`,
    w.accountId,
    query.botId ?? null,
    query.botId ?? null,
  );
  return rows.flatMap(({ botId, name, text }) => {
    const bot = bots.get(botId);
    if (!bot || !findMatch(`${name}\n${text}`, words)) return [];
    return [
      {
        id: `skill:${botId}:${name}`,
        type: 'skill',
        botId,
        botName: bot.settings.name,
        title: name,
        snippet: markMatches(withoutHead(text), words),
        updatedAt: 0,
        score: 0,
      },
    ];
  });
}

const newestThreads = 20;

/** Messages that hold what the title of their thread lacks of the query. */
function searchAcross(w: Workspace, bots: Map<string, Bot>, words: string[], query: SearchQuery) {
  return listThreads(w, query)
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
    ...(has('memory') ? searchSkills(w, bots, words, query).slice(0, few) : []),
  ].slice(0, limit);
  if (!has('messages')) return { results: others, next: undefined };
  const room = { ...query, limit: limit - others.length };
  const { hits, next } = searchMessages(w, bots, words, room);
  return { results: [...others, ...hits], next };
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

/** Adding up the pages themselves would read the whole index; how many there are is known. */
const indexPageBytes = 4050;

function measureIndex({ db }: Workspace): number {
  const row = db.first<{ pages: number | null }>(
    `SELECT SUM(last) AS pages FROM
      (SELECT MAX(pgno >> 1) AS last FROM messageIndex_idx GROUP BY segid
        UNION ALL SELECT MAX(pgno >> 1) FROM wordIndex_idx GROUP BY segid)`,
  );
  return (row?.pages ?? 0) * indexPageBytes;
}

export function describeIndex(w: Workspace, rooms: SoughtRoom[]) {
  const count = (sql: string, ...more: string[]) =>
    w.db.first<{ count: number }>(sql, w.accountId, ...more)?.count ?? 0;
  const roomThreads = threadIdsOf(rooms);
  const bots = count('SELECT COUNT(*) AS count FROM bots WHERE accountId = ?');
  const threads = count(`SELECT COUNT(*) AS count FROM threads t WHERE ${isReached}`, roomThreads);
  const cronThreads = count(
    "SELECT COUNT(*) AS count FROM threads WHERE accountId = ? AND record ->> '$.automation' = 1",
  );
  // Counted over the small index of the threads' messages instead of the messages themselves.
  const messages = count(
    `SELECT COUNT(*) AS count FROM threads t CROSS JOIN messages m ON m.threadId = t.id
      WHERE ${isReached}`,
    roomThreads,
  );
  const memory = count(
    'SELECT COUNT(*) AS count FROM notes WHERE botId IN (SELECT id FROM bots WHERE accountId = ?)',
  );
  return {
    counts: {
      bots,
      threads,
      cronThreads,
      humanThreads: threads - cronThreads,
      messages,
      memory,
      total: bots + threads + messages + memory,
    },
    // The index changes together with what it describes.
    lastSyncedAt: w.clock.now(),
    lastSyncDurationMs: 0,
    indexBytes: measureIndex(w),
  };
}
