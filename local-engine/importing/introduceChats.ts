import { sayLine } from '../base/words/wording';
import type { Workspace } from '../context';
import { findBot } from '../homes/bots/bots';
import { addMessage } from '../homes/threads/messages';
import { inOneLine } from '../homes/threads/oneLine';
import type { ChatOwner } from './storeChats';

const LONGEST_TITLE = 80;

/** Whoever opens the bot first sees its main chat, which is new: it says where the old ones are. */
export function introduceChats(w: Workspace, { botId, maker }: ChatOwner): void {
  const { threadId } = findBot(w, botId);
  if (w.db.first('SELECT 1 FROM messages WHERE threadId = ? LIMIT 1', threadId)) return;
  const chats = w.db.all<{ title: string }>(
    `SELECT title FROM threads WHERE botId = ? AND record ->> '$.importedFrom' IS NOT NULL
      ORDER BY updatedAt DESC`,
    botId,
  );
  if (!chats[0]) return;
  const text =
    'Your chats from {maker} are here: {count}. The newest is “{title}”. They stand in the list of my chats, and the search finds every word in them. You can also ask me about them.';
  const title = inOneLine(chats[0].title, LONGEST_TITLE);
  const wording = { text, values: { maker, count: chats.length, title } };
  addMessage(w, threadId, { role: 'bot', text: sayLine(w, wording), wording });
}
