/*
 * Searches thread titles, notes and messages of one account for the words of a query, and counts
 * what there is to search. The query is folded and split once, then each source narrows its rows
 * in SQL by account, bot and thread. Titles and notes are matched here in code; messages go
 * through a full-text index as soon as one word is long enough for it. All three share a map of
 * the bots and drop rows whose bot is not in it.
 */
import type { Workspace } from '../context';
import type { MessageRecord } from '../wire';
import { type Bot, listBots } from './bots';
import { findMatch, foldText, markMatches, wordsOf } from './searchText';
import type { ThreadSettings } from './threads';

export const searchScopes = ['all', 'threads', 'messages', 'memory'] as const;

export interface SearchQuery {
  text: string;
  scope: (typeof searchScopes)[number];
  withoutRoutines: boolean;
  limit: number;
  botId?: string;
  threadId?: string;
}

/** The index holds runs of three letters; shorter words are looked up among the newest messages. */
const shortestIndexed = 3;
/**
 * Bounds the work when the index cannot settle the match alone and each record has to be parsed
 * and matched here.
 */
const newestMessages = 2_000;

interface ThreadRow {
  threadId: string;
  threadTitle: string;
  botId: string;
  updatedAt: number;
  settings: string;
}

interface MessageRow extends ThreadRow {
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

const threadColumns = `t.id AS threadId, t.title AS threadTitle, t.botId, t.updatedAt,
  t.record AS settings`;
/**
 * A null value switches the filter for bot or thread off. IS NOT 1 also keeps threads whose record
 * says nothing of automation; with <> the comparison would yield NULL and drop them.
 */
const isOpenThread = `t.accountId = ? AND t.archivedAt IS NULL
  AND (? IS NULL OR t.botId = ?) AND (? IS NULL OR t.id = ?)
  AND (? = 0 OR t.record ->> '$.automation' IS NOT 1)`;

/**
 * The values follow the order of the placeholders in isOpenThread, so the two must change
 * together.
 */
function threadValues(w: Workspace, { botId, threadId, withoutRoutines }: SearchQuery) {
  const [bot, thread] = [botId ?? null, threadId ?? null];
  return [w.accountId, bot, bot, thread, thread, withoutRoutines ? 1 : 0];
}

function describeHit(bot: Bot, row: ThreadRow) {
  const { automation, pinned }: ThreadSettings = JSON.parse(row.settings);
  return {
    botId: bot.id,
    botName: bot.settings.name,
    threadId: row.threadId,
    threadTitle: row.threadTitle,
    isCron: automation === true,
    isPinned: pinned === true,
    isMainThread: row.threadId === bot.threadId,
    updatedAt: row.updatedAt,
    score: 0,
  };
}

function searchThreads(w: Workspace, bots: Map<string, Bot>, words: string[], query: SearchQuery) {
  const rows = w.db.all<ThreadRow>(
    `SELECT ${threadColumns} FROM threads t WHERE ${isOpenThread} ORDER BY t.updatedAt DESC`,
    ...threadValues(w, query),
  );
  return rows.flatMap((row) => {
    const bot = bots.get(row.botId);
    if (!bot || !findMatch(row.threadTitle, words)) return [];
    const hit = describeHit(bot, row);
    return [{ ...hit, id: `thread:${row.threadId}`, type: 'thread', title: row.threadTitle }];
  });
}

/**
 * Fetches candidates only; with short words among the query, searchMessages still has to match
 * them.
 */
function readMessages(w: Workspace, words: string[], query: SearchQuery): MessageRow[] {
  const columns = `m.id, m.at, m.record, ${threadColumns}`;
  const indexed = words.filter((word) => word.length >= shortestIndexed);
  if (indexed.length === 0) {
    // The newest messages of the account are taken before the filters for bot and thread apply, so
    // far fewer may remain.
    return w.db.all<MessageRow>(
      `SELECT ${columns} FROM
          (SELECT * FROM messages WHERE accountId = ? ORDER BY seq DESC LIMIT ${newestMessages}) m
        JOIN threads t ON t.id = m.threadId WHERE ${isOpenThread}`,
      w.accountId,
      ...threadValues(w, query),
    );
  }
  // Words that are too short for the index only narrow what the others have found.
  const most = indexed.length === words.length ? query.limit : newestMessages;
  // In SQLite a CROSS JOIN fixes the order of the tables: first the index, then the messages it
  // names, then their threads. Each word stands in double quotes, with quotes inside it doubled,
  // so the index reads it as text and not as query syntax. The words are bound first, then the
  // thread values, then the limit.
  return w.db.all<MessageRow>(
    `SELECT ${columns} FROM messageIndex i CROSS JOIN messages m ON m.seq = i.rowid
      CROSS JOIN threads t ON t.id = m.threadId
      WHERE messageIndex MATCH ? AND ${isOpenThread} ORDER BY i.rowid DESC LIMIT ?`,
    indexed.map((word) => `"${word.replaceAll('"', '""')}"`).join(' AND '),
    ...threadValues(w, query),
    most,
  );
}

function searchMessages(w: Workspace, bots: Map<string, Bot>, words: string[], query: SearchQuery) {
  const hits = [];
  for (const row of readMessages(w, words, query)) {
    const bot = bots.get(row.botId);
    const { role, text, card }: MessageRecord = JSON.parse(row.record);
    const whole = [text, card?.title, card?.subtitle].filter(Boolean).join('\n');
    // The index also knows letters with other marks, which are not looked for here again.
    const isShort = words.some((word) => word.length < shortestIndexed);
    // For the words "go engine" the index has vouched only for "engine", so "go" has to be found
    // here.
    if (!bot || (isShort && !findMatch(whole, words))) continue;
    hits.push({
      ...describeHit(bot, row),
      id: `message:${row.id}`,
      type: 'message',
      messageId: row.id,
      role,
      title: row.threadTitle,
      snippet: markMatches(whole, words),
      updatedAt: row.at,
    });
    // With short words up to 2,000 candidates come back, so the parsing stops once the limit is
    // filled.
    if (hits.length === query.limit) break;
  }
  return hits;
}

function searchNotes(w: Workspace, bots: Map<string, Bot>, words: string[], query: SearchQuery) {
  // A note belongs to a bot and not to a thread, so a search within one thread has none to offer.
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
    // The path is matched along with the text, so a note is found by its name too; the snippet
    // comes from the text alone.
    if (!bot || !findMatch(`${path}\n${text}`, words)) return [];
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

/** Looks for all words of the query, also in the middle of others; what is newest comes first. */
export function search(w: Workspace, query: SearchQuery) {
  const start = performance.now();
  const words = wordsOf(foldText(query.text));
  const bots = new Map(listBots(w).map((bot) => [bot.id, bot]));
  // These are functions so that only the chosen scope runs its queries.
  const find = {
    threads: () => searchThreads(w, bots, words, query),
    memory: () => searchNotes(w, bots, words, query),
    messages: () => searchMessages(w, bots, words, query),
  };
  // With a limit of 20, at most 5 titles and 5 notes come first, which leaves at least 10 places
  // for messages.
  const few = Math.ceil(query.limit / 4);
  const results =
    words.length === 0
      ? []
      : query.scope === 'all'
        ? // Titles and notes leave room for the messages.
          [...find.threads().slice(0, few), ...find.memory().slice(0, few), ...find.messages()]
        : find[query.scope]();
  // The minimum matters: setting a length above the present one would add empty slots to the
  // array.
  results.length = Math.min(results.length, query.limit);
  return { results, totalReturned: results.length, tookMs: performance.now() - start };
}

export function describeIndex(w: Workspace) {
  // Each statement passed in must take the account as its only parameter.
  const count = (sql: string) => w.db.first<{ count: number }>(sql, w.accountId)?.count ?? 0;
  const bots = count('SELECT COUNT(*) AS count FROM bots WHERE accountId = ?');
  const threads = count('SELECT COUNT(*) AS count FROM threads WHERE accountId = ?');
  const cronThreads = count(
    "SELECT COUNT(*) AS count FROM threads WHERE accountId = ? AND record ->> '$.automation' = 1",
  );
  // Counted over the small index of the threads' messages instead of the messages themselves.
  const messages = count(
    `SELECT COUNT(*) AS count FROM threads t CROSS JOIN messages m ON m.threadId = t.id
      WHERE t.accountId = ?`,
  );
  const memory = count(
    'SELECT COUNT(*) AS count FROM notes WHERE botId IN (SELECT id FROM bots WHERE accountId = ?)',
  );
  // FTS5 keeps the blocks of its index in this table. The sum covers the whole index, not one
  // account, and is null when there are no blocks.
  const size = w.db.first<{ bytes: number | null }>(
    'SELECT SUM(LENGTH(block)) AS bytes FROM messageIndex_data',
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
    indexBytes: size?.bytes ?? 0,
  };
}
