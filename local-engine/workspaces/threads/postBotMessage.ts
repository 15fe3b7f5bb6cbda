import type { Workspace } from '../../context';
import { publishBot } from '../bots/bots';
import { addAnswerToInbox } from './inboxRows';
import { addMessage } from './messages';

/** Adds a message of a bot outside of a turn, which also appears in the inbox. */
export function postBotMessage(w: Workspace, botId: string, threadId: string, text: string): void {
  const { id } = addMessage(w, threadId, { role: 'bot', text });
  addAnswerToInbox(w, botId, threadId, id);
  publishBot(w, botId, threadId);
}
