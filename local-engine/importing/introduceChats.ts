/*
 * Keeps one message in a bot's main chat in step with its imported chats. It reads the first
 * message and the imported threads, and then adds the message, corrects it or leaves the chat
 * alone.
 */
import { formatMarkdown } from '../base/texts/translatableText';
import type { Workspace } from '../context';
import { requireBot } from '../workspaces/bots/bots';
import { addMessage, changeMessage } from '../workspaces/threads/messages';
import { toSingleLine } from '../workspaces/threads/toSingleLine';
import type { ChatOwner } from './storeChat';

const MAX_TITLE_LENGTH = 80;

/**
 * This template also serves to recognise the message later, so a changed wording would no longer
 * match messages already stored.
 */
const text =
  'Your chats from {maker} are here: {count}. The newest is “{title}”. They are in my list of chats, and the search finds every word in them. You can also ask me about them.';

/**
 * Writes the first message of a new main chat, which says where the imported chats are. Users
 * open the main chat first and would miss them. A later import corrects the message.
 */
export function introduceChats(w: Workspace, { botId, maker }: ChatOwner): void {
  const { threadId } = requireBot(w, botId);
  const first = w.db.first<{ id: string; text: string | null; values: string }>(
    `SELECT id, record ->> '$.wording.text' AS text, record ->> '$.wording.values' AS "values"
      FROM messages WHERE threadId = ? ORDER BY seq LIMIT 1`,
    threadId,
  );
  // Any other first message means that the chat has begun differently, and it stays as it is.
  if (first && first.text !== text) return;
  const chats = w.db.all<{ title: string }>(
    `SELECT title FROM threads WHERE botId = ? AND record ->> '$.importedFrom' IS NOT NULL
      ORDER BY updatedAt DESC`,
    botId,
  );
  if (!chats[0]) return;
  const title = toSingleLine(chats[0].title, MAX_TITLE_LENGTH);
  // The order of the keys matters, because the values are compared as JSON text with the stored
  // ones.
  const wording = { text, values: { maker, count: chats.length, title } };
  const message = { text: formatMarkdown(w, wording), wording };
  if (!first) addMessage(w, threadId, { role: 'bot', ...message });
  else if (first.values !== JSON.stringify(wording.values))
    changeMessage(w, threadId, first.id, () => message);
}
