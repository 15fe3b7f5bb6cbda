/*
 * Searches the text that stopped turns had produced so far and returns each match as a message
 * hit. SQL narrows the rows by account, state and the filters shared with the thread search. The
 * words, the left-out threads and the bot are then checked row by row, and `describeThreadHit`
 * supplies the thread's fields.
 */
import { highlightMatches, includesAllWords } from '../../../src/i18n/highlightMatches';
import type { Workspace } from '../../context';
import type { Bot } from '../bots/bots';
import { listStoppedAnswers } from '../threads/stoppedAnswers';
import type { SearchQuery } from './searchQuery';
import {
  describeThreadHit,
  isContentSearchable,
  matchesQuery,
  queryValues,
  type ThreadRow,
  threadColumns,
} from './searchThreads';

interface StoppedRow extends ThreadRow {
  turnId: string;
  text: string;
  /**
   * The end of the turn, as opposed to the inherited `updatedAt` of the thread.
   */
  at: number;
  /** Sequence number of the message that was answered. */
  seq: number;
}

/**
 * Searches the unfinished answers of stopped turns. Such an answer has no message of its own, so
 * a result refers to the message above it.
 */
export function searchStoppedAnswers(
  w: Workspace,
  bots: Map<string, Bot>,
  words: string[],
  query: SearchQuery,
) {
  // Values are bound by position: the account first, then those of `queryValues`, whose last one
  // belongs to `isContentSearchable`. The two conditions must therefore keep this order. The words
  // are compared after the LIMIT, so they are looked for in the 1000 answers that ended last.
  const rows = w.db.all<StoppedRow>(
    `SELECT turns.id AS turnId, turns.partialText AS text, turns.endedAt AS at, m.seq, ${threadColumns}
      FROM turns JOIN threads t ON t.id = turns.threadId JOIN messages m ON m.id = turns.afterId
      WHERE turns.accountId = ? AND turns.state = 'stopped' AND turns.partialText IS NOT NULL
        AND ${matchesQuery} AND ${isContentSearchable}
      ORDER BY turns.endedAt DESC LIMIT 1000`,
    w.accountId,
    ...queryValues(w, query),
  );
  return rows.flatMap((row) => {
    const { threadId, turnId, text, seq } = row;
    // With `since` at 5, an answer to message 5 is left out, while one to message 4 can still be
    // found.
    const isExcluded = query.leftOut?.some((one) => one.threadId === threadId && seq >= one.since);
    // Becomes false or undefined if any check fails, so the single test below covers exclusion,
    // missing words and a deleted bot.
    const threadHit =
      !isExcluded && includesAllWords(text, words) && describeThreadHit(bots, query, row);
    if (!threadHit) return [];
    const own = w.db.all<{ id: string }>(
      'SELECT id FROM messages WHERE threadId = ? AND turnId = ? ORDER BY seq',
      threadId,
      turnId,
    );
    const messages = own.map(({ id }) => ({ id, turnId }));
    const answer = listStoppedAnswers(w, threadId, messages).find((one) => one.turnId === turnId);
    // The spread comes first so that the fields after it win: `updatedAt` becomes the end of the
    // turn.
    return [
      {
        ...threadHit,
        id: `stopped:${turnId}`,
        type: 'message',
        messageId: answer?.afterId,
        role: 'bot',
        title: threadHit.isMainThread ? String(threadHit.botName) : threadHit.threadTitle,
        snippet: highlightMatches(text, words),
        updatedAt: row.at,
      },
    ];
  });
}
