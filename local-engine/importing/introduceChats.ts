import { formatMarkdown } from '../base/texts/translatableText';
import type { Workspace } from '../context';
import { requireBot } from '../workspaces/bots/bots';
import { addMessage } from '../workspaces/threads/messages';
import { toSingleLine } from '../workspaces/threads/toSingleLine';
import type { ChatOwner } from './storeChat';

const MAX_TITLE_LENGTH = 80;

/**
 * Writes the first message of a new main chat, which says where the imported chats are. Users
 * open the main chat first and would miss them.
 */
export function introduceChats(w: Workspace, { botId, maker }: ChatOwner): void {
  const { threadId } = requireBot(w, botId);
  if (w.db.first('SELECT 1 FROM messages WHERE threadId = ? LIMIT 1', threadId)) return;
  const chats = w.db.all<{ title: string }>(
    `SELECT title FROM threads WHERE botId = ? AND record ->> '$.importedFrom' IS NOT NULL
      ORDER BY updatedAt DESC`,
    botId,
  );
  if (!chats[0]) return;
  const text =
    'Your chats from {maker} are here: {count}. The newest is “{title}”. They are in my list of chats, and the search finds every word in them. You can also ask me about them.';
  const title = toSingleLine(chats[0].title, MAX_TITLE_LENGTH);
  const wording = { text, values: { maker, count: chats.length, title } };
  addMessage(w, threadId, { role: 'bot', text: formatMarkdown(w, wording), wording });
}
