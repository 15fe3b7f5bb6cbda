import type { Workspace } from '../../context';
import { createBot } from '../bots/bots';
import { addMessage } from '../threads/messages';
import { firstBots, firstConversation } from './texts';

/** The bots and the conversation with which a new account opens. */
export function seedWorkspace(w: Workspace): void {
  const [main] = firstBots.map((settings) => createBot(w, settings));
  if (!main) return;
  for (const message of firstConversation) addMessage(w, main.threadId, message);
}
