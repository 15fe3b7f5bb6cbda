import { readReferences } from '../../../src/i18n/characterReferences';
import { type Fields, textIn } from '../../base/http/input';
import { momentOf } from '../../base/words/timeZone';
import type { SearchQuery } from '../../homes/search/query';
import { search } from '../../homes/search/search';
import { withoutTags } from '../../homes/threads/attachments';
import { isAtGuest } from '../../sharing/loan';
import type { Turn } from '../turn/turn';
import { chatMark } from './readChat';
import type { OwnTool } from './tools';

const MOST = 20;

/** Where the question of a turn stands. A task from another bot stands there as that bot's message. */
const questionOf = ({ w, id, threadId }: Turn): number | undefined =>
  w.db.first<{ seq: number }>(
    `SELECT seq FROM messages
      WHERE threadId = ? AND seq <= (
          SELECT seq FROM messages WHERE id = (SELECT afterId FROM turns WHERE id = ?))
        AND (record ->> '$.role' = 'user'
          OR (record ->> '$.from' IS NOT NULL AND turnId IS NULL))
      ORDER BY seq DESC LIMIT 1`,
    ...[threadId, id],
  )?.seq;

/** Earlier conversations and notes that hold the words. What is being asked now holds them too, here
 * and where a bot waits for this answer. */
export function findEarlier(turn: Turn, words: string, scope: SearchQuery['scope'] = 'all') {
  const { w, botId } = turn;
  const asking = w.turns
    .ofAccount(w.accountId)
    .filter((one) => one.id === turn.id || one.isWaitingForTeammates);
  const leftOut = asking.flatMap((one) => {
    const since = questionOf(one);
    return since === undefined ? [] : [{ threadId: one.threadId, since }];
  });
  const place = isAtGuest(turn) ? { botId } : {};
  const query = { text: words, scope, limit: MOST, withoutRoutines: false, leftOut, ...place };
  return search(w, query).results as Fields[];
}

export const searchChats: OwnTool = {
  name: 'session_search',
  isReading: true,
  description: 'Searches all earlier conversations and notes of this workspace for words.',
  fields: { words: { type: 'string' } },
  needed: ['words'],
  detail: (input) => textIn(input, 'words'),
  work: (turn, input) => {
    const { w } = turn;
    const lines = findEarlier(turn, textIn(input, 'words')).map((hit) => {
      const { botName, threadTitle, title, snippet, updatedAt, messageId } = hit;
      const [day] = momentOf(w, Number(updatedAt));
      const mark = messageId ? ` [${chatMark(String(messageId))}]` : '';
      // People see the words marked in a page, so it is written as one.
      const said = snippet && readReferences(String(snippet).replace(/<\/?mark>/g, ''));
      return `- ${day}, ${botName}, ${threadTitle ?? title}${mark}: ${withoutTags(String(said ?? title))}`;
    });
    return lines.join('\n') || 'Nothing was found.';
  },
};
