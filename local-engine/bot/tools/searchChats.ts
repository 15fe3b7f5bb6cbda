import { decodeHtmlEntities } from '../../../src/i18n/decodeHtmlEntities';
import { type Fields, getText } from '../../base/http/input';
import { localDateTimeOf } from '../../base/texts/timeZone';
import { isLentToGuest } from '../../sharing/loan';
import { search } from '../../workspaces/search/search';
import { MAX_QUERY_LENGTH, type SearchQuery } from '../../workspaces/search/searchQuery';
import { withoutAttachmentTags } from '../../workspaces/threads/attachments';
import type { Turn } from '../turn/turn';
import type { BuiltInTool } from './builtInTools';
import { getMessageMark } from './readChat';

const MAX_RESULTS = 20;

/**
 * Returns the position of the message that started a turn: a message of the user, or a task from
 * another bot.
 */
const findQuestion = ({ w, id, threadId }: Turn): number | undefined =>
  w.db.first<{ seq: number }>(
    `SELECT seq FROM messages
      WHERE threadId = ? AND seq <= (
          SELECT seq FROM messages WHERE id = (SELECT afterId FROM turns WHERE id = ?))
        AND (record ->> '$.role' = 'user'
          OR (record ->> '$.from' IS NOT NULL AND turnId IS NULL))
      ORDER BY seq DESC LIMIT 1`,
    ...[threadId, id],
  )?.seq;

/** The questions of guests contain their words, which the bot could take for those of the user. */
const listGuestThreads = ({ w }: Turn): string[] =>
  w.db
    .all<{ id: string }>(
      "SELECT id FROM threads WHERE accountId = ? AND record ->> '$.forGuests'",
      w.accountId,
    )
    .map(({ id }) => id);

/**
 * Searches earlier conversations and notes. The current question is excluded, because it contains
 * the same words. So are the questions of bots that wait for this answer.
 */
export async function searchEarlierChats(
  turn: Turn,
  words: string,
  scope: SearchQuery['scope'] = 'all',
): Promise<Fields[]> {
  const { w, botId } = turn;
  const openTurns = w.turns
    .listByAccount(w.accountId)
    .filter((one) => one.id === turn.id || one.isWaitingForTeammates);
  const excluded = openTurns.flatMap((one) => {
    const since = findQuestion(one);
    return since === undefined ? [] : [{ threadId: one.threadId, since }];
  });
  const ofGuests = listGuestThreads(turn).map((threadId) => ({ threadId, since: 0 }));
  const scopeFilter = isLentToGuest(turn) ? { botId } : {};
  const query = {
    text: words,
    scope,
    limit: MAX_RESULTS,
    withoutRoutines: false,
    leftOut: [...excluded, ...ofGuests],
    ...scopeFilter,
  };
  return (await search(w, query)).results as Fields[];
}

export const searchChatsTool: BuiltInTool = {
  name: 'session_search',
  isReading: true,
  description: 'Searches all earlier conversations and notes of this workspace for words.',
  parameters: { words: { type: 'string' } },
  required: ['words'],
  describeStep: (input) => getText(input, 'words').slice(0, MAX_QUERY_LENGTH),
  run: async (turn, input) => {
    const { w } = turn;
    const hits = await searchEarlierChats(turn, getText(input, 'words'));
    const lines = hits.map((hit) => {
      const { botName, threadTitle, title, snippet, updatedAt, messageId } = hit;
      const [day] = localDateTimeOf(w, Number(updatedAt));
      const mark = messageId ? ` [${getMessageMark(String(messageId))}]` : '';
      // Snippets mark the matches with HTML, so their text is escaped as HTML too.
      const snippetText = snippet && decodeHtmlEntities(String(snippet).replace(/<\/?mark>/g, ''));
      return `- ${day}, ${botName}, ${threadTitle ?? title}${mark}: ${withoutAttachmentTags(String(snippetText ?? title))}`;
    });
    return lines.join('\n') || 'Nothing was found.';
  },
};
