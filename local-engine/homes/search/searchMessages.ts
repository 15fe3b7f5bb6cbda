/*
 * Finds messages in two steps: a full-text index proposes candidates from the newest back, then
 * each is checked in code against the words, the threads left out and what a room lets its members
 * see. The candidates come from a generator in pages, so reading stops as soon as the hits are
 * full. Sequence numbers tie it together: they are the rowids of the index, the order of the
 * results and the place where a later call goes on.
 */
import { findMatch, markMatches } from '../../../src/i18n/markMatches';
import type { Workspace } from '../../context';
import type { MessageRecord } from '../../wire';
import type { Bot } from '../bots/bots';
import { withFileNames } from '../threads/attachments';
import type { SearchQuery } from './query';
import {
  describePlace,
  findRoom,
  isMeant,
  isReadable,
  type ThreadRow,
  threadColumns,
  threadValues,
} from './threadRows';

/** One index holds runs of three letters, wherever they stand. Shorter words are found in the other
 * one, by how words begin. */
const shortestRun = 3;
const newestMessages = 2_000;
const pageSize = 100;

interface MessageRow extends ThreadRow {
  seq: number;
  id: string;
  at: number;
  record: string;
}

/** The messages of one thread or bot, so that all others are passed over unread. */
function narrow({ threadId, botId }: SearchQuery): [sql: string, id: string] | null {
  // A thread is narrower than a bot, so it decides when both are given.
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
  // For "to budget" the index of runs is searched for "budget" and the other must also hold a word
  // that begins with "to". With short words alone, the index of words leads and there is no
  // second.
  const [index, other] = runs.length > 0 ? ['messageIndex', 'wordIndex'] : ['wordIndex', ''];
  const matches = [runs, starts].filter((some) => some.length > 0);
  const isBoth = matches.length > 1;
  const [place, placeId] = narrow(query) ?? [];
  // The plus before `i.rowid` keeps SQLite from using these conditions to look rows up, so it
  // walks the leading index downwards and can stop at the page size.
  const sql = `SELECT m.seq, m.id, m.at, m.record, ${threadColumns}
    FROM ${index} i CROSS JOIN messages m ON m.seq = i.rowid
    CROSS JOIN threads t ON t.id = m.threadId
    WHERE i.rowid < ? AND ${index} MATCH ?
      ${isBoth ? `AND +i.rowid IN (SELECT rowid FROM ${other} WHERE ${other} MATCH ?)` : ''}
      ${place ? `AND +i.rowid IN (${place})` : ''} AND ${isMeant} AND ${isReadable}
    ORDER BY i.rowid DESC LIMIT ${pageSize}`;
  // The order must follow the question marks in the statement, behind the `last` that each page
  // puts first.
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
export function searchMessages(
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
    // The index only proposes; this check on the text, file names and card titles decides.
    if (!findMatch(whole, words)) continue;
    const place = describePlace(bots, query, row);
    const room = findRoom(query, row);
    const seen = kind === 'text' ? room?.find(row.id) : undefined;
    if (!place || (room && !seen)) continue;
    // With a limit of 2 and matches at 90, 80 and 70, `next` is 80: 70 did not fit and is found
    // again below it.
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
  // After 2000 candidates the search breaks off even with room left, and goes on behind the last
  // one read, which need not be a hit.
  return { hits, next: read < newestMessages ? undefined : lastRead };
}
