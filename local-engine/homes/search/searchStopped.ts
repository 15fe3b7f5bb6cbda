/*
 * Searches the partial text of turns that were stopped, which is kept with the turn and not among
 * the messages. The database narrows the turns to readable threads, the words are matched in code,
 * and each match is shaped like a message hit so that both kinds can stand in one list.
 */
import { findMatch, markMatches } from '../../../src/i18n/markMatches';
import type { Workspace } from '../../context';
import type { Bot } from '../bots/bots';
import { listStopped } from '../threads/stoppedAnswers';
import type { SearchQuery } from './query';
import {
  describePlace,
  isMeant,
  isReadable,
  type ThreadRow,
  threadColumns,
  threadValues,
} from './threadRows';

interface StoppedRow extends ThreadRow {
  turnId: string;
  text: string;
  at: number;
  /** Of the message that was answered. */
  seq: number;
}

/** What bots had written when they were stopped. It is found at the message below which it stands. */
export function searchStopped(
  w: Workspace,
  bots: Map<string, Bot>,
  words: string[],
  query: SearchQuery,
) {
  // The limit counts turns before their text is compared, so a match older than the newest 1000
  // stopped turns is not found.
  const rows = w.db.all<StoppedRow>(
    `SELECT turns.id AS turnId, turns.partialText AS text, turns.endedAt AS at, m.seq, ${threadColumns}
      FROM turns JOIN threads t ON t.id = turns.threadId JOIN messages m ON m.id = turns.afterId
      WHERE turns.accountId = ? AND turns.state = 'stopped' AND turns.partialText IS NOT NULL
        AND ${isMeant} AND ${isReadable}
      ORDER BY turns.endedAt DESC LIMIT 1000`,
    w.accountId,
    ...threadValues(w, query),
  );
  return rows.flatMap((row) => {
    const { threadId, turnId, text, seq } = row;
    // The answered message's place decides, not when the turn ended.
    const isLeftOut = query.leftOut?.some((one) => one.threadId === threadId && seq >= one.since);
    const place = !isLeftOut && findMatch(text, words) && describePlace(bots, query, row);
    if (!place) return [];
    const own = w.db.all<{ id: string }>(
      'SELECT id FROM messages WHERE threadId = ? AND turnId = ? ORDER BY seq',
      threadId,
      turnId,
    );
    // `listStopped` works out below which message the text stands, from those the turn itself left
    // in the thread, in their order.
    const messages = own.map(({ id }) => ({ id, turnId }));
    const answer = listStopped(w, threadId, messages).find((one) => one.turnId === turnId);
    return [
      {
        ...place,
        id: `stopped:${turnId}`,
        type: 'message',
        messageId: answer?.afterId,
        role: 'bot',
        title: place.isMainThread ? String(place.botName) : place.threadTitle,
        snippet: markMatches(text, words),
        updatedAt: row.at,
      },
    ];
  });
}
