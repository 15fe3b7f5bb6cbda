import { highlightMatches, includesAllWords } from '../../../src/i18n/highlightMatches';
import type { Workspace } from '../../context';
import type { MessageRecord } from '../../wire';
import type { Bot } from '../bots/bots';
import { withFileNames } from '../threads/attachments';
import type { SearchQuery } from './searchQuery';
import {
  describeThreadHit,
  findRoomOfThread,
  isContentSearchable,
  matchesQuery,
  queryValues,
  type ThreadRow,
  threadColumns,
} from './searchThreads';

/**
 * `messageIndex` is a trigram index, which finds words of three letters or more anywhere in a
 * text. Shorter words are searched in `wordIndex`, as the beginning of a word.
 */
const MIN_TRIGRAM_LENGTH = 3;
const MAX_READ_MESSAGES = 2_000;
const PAGE_SIZE = 100;

interface MessageRow extends ThreadRow {
  seq: number;
  id: string;
  at: number;
  record: string;
}

/** Limits the search to the messages of one thread or bot, so that no others are read. */
function createMessageFilter({ threadId, botId }: SearchQuery): [sql: string, id: string] | null {
  if (threadId) return ['SELECT seq FROM messages WHERE threadId = ?', threadId];
  const ofBot = `SELECT own.seq FROM threads CROSS JOIN messages own ON own.threadId = threads.id
    WHERE threads.botId = ?`;
  return botId ? [ofBot, botId] : null;
}

/**
 * SQL condition for long messages of which a piece contains a word. The words may be in different
 * pieces. The ids of pieces are above all sequence numbers.
 */
const hasPieceWith = (index: string) =>
  `m.seq IN (SELECT seq FROM textPieces WHERE id IN
    (SELECT rowid FROM ${index} WHERE ${index} MATCH ? AND rowid > ${Number.MAX_SAFE_INTEGER}))`;

/** Yields messages that may match, newest first. The next page is read only when it is needed. */
function* readMessages(
  w: Workspace,
  words: string[],
  query: SearchQuery,
  before: number,
): Generator<MessageRow> {
  const trigrams = words
    .filter((word) => word.length >= MIN_TRIGRAM_LENGTH)
    .map((word) => `"${word}"`);
  const prefixes = words
    .filter((word) => word.length < MIN_TRIGRAM_LENGTH)
    .map((word) => `"${word}"*`);
  const [index, other] = trigrams.length > 0 ? ['messageIndex', 'wordIndex'] : ['wordIndex', ''];
  const matches = [trigrams, prefixes].filter((some) => some.length > 0);
  const isBoth = matches.length > 1;
  const [filter, filterId] = createMessageFilter(query) ?? [];
  const columns = `m.seq, m.id, m.at, m.record, ${threadColumns}`;
  const isWanted = (seq: string) =>
    `${filter ? `+${seq} IN (${filter}) AND` : ''} ${matchesQuery} AND ${isContentSearchable}`;
  const sql = `SELECT ${columns}
    FROM ${index} i CROSS JOIN messages m ON m.seq = i.rowid
    CROSS JOIN threads t ON t.id = m.threadId
    WHERE i.rowid < ? AND ${index} MATCH ?
      ${isBoth ? `AND +i.rowid IN (SELECT rowid FROM ${other} WHERE ${other} MATCH ?)` : ''}
      AND ${isWanted('i.rowid')}
    ORDER BY i.rowid DESC LIMIT ${PAGE_SIZE}`;
  const values = [...(filterId ? [filterId] : []), ...queryValues(w, query)];
  const longTextSql = `SELECT ${columns}
    FROM messages m CROSS JOIN threads t ON t.id = m.threadId
    WHERE +m.seq < ? AND ${[
      ...trigrams.map(() => hasPieceWith('messageIndex')),
      ...prefixes.map(() => hasPieceWith('wordIndex')),
    ].join(' AND ')}
      AND ${isWanted('m.seq')}
    ORDER BY m.seq DESC LIMIT ${PAGE_SIZE}`;
  let last = before;
  for (let read = 0; read < MAX_READ_MESSAGES; read += PAGE_SIZE) {
    const rows = [
      ...w.db.all<MessageRow>(sql, last, ...matches.map((some) => some.join(' AND ')), ...values),
      ...w.db.all<MessageRow>(longTextSql, last, ...trigrams, ...prefixes, ...values),
    ]
      .toSorted((one, other) => other.seq - one.seq)
      .slice(0, PAGE_SIZE);
    yield* rows;
    if (rows.length < PAGE_SIZE) return;
    last = rows.at(-1)?.seq ?? 0;
  }
}

/**
 * Returns up to `query.limit` messages. `next` is the sequence number at which the search
 * continues, if there may be more.
 */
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
    const isExcluded = ({ threadId, since }: { threadId: string; since: number }) =>
      threadId === row.threadId && row.seq >= since;
    if (query.leftOut?.some(isExcluded)) continue;
    const message: MessageRecord = JSON.parse(row.record);
    const { role, kind, card } = message;
    const fullText = [withFileNames(message), card?.title, card?.subtitle]
      .filter(Boolean)
      .join('\n');
    if (!includesAllWords(fullText, words)) continue;
    const threadHit = describeThreadHit(bots, query, row);
    const room = findRoomOfThread(query, row);
    const shown = kind === 'text' ? room?.find(row.id) : undefined;
    if (!threadHit || (room && !shown)) continue;
    if (hits.length >= query.limit) return { hits, next: lastHit };
    lastHit = row.seq;
    hits.push({
      ...threadHit,
      ...(shown && { botName: shown.authorName }),
      id: `message:${row.id}`,
      type: 'message',
      messageId: shown?.id ?? row.id,
      role,
      title: threadHit.isMainThread ? threadHit.botName : threadHit.threadTitle,
      snippet: highlightMatches(fullText, words),
      updatedAt: row.at,
    });
  }
  return { hits, next: read < MAX_READ_MESSAGES ? undefined : lastRead };
}
