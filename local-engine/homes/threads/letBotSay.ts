import type { Workspace } from '../../context';
import { publishBot } from '../bots/bots';
import { noteAnswer } from './inboxRows';
import { addMessage } from './messages';

/** Lets a bot say something by itself, which also waits in the inbox. */
export function letBotSay(w: Workspace, botId: string, threadId: string, text: string): void {
  const { id } = addMessage(w, threadId, { role: 'bot', text });
  noteAnswer(w, botId, threadId, id);
  publishBot(w, botId, threadId);
}
