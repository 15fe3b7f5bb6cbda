import type { Workspace } from '../../context';
import { createBot } from '../bots/bots';
import { addMessage } from '../threads/messages';
import { firstBots, firstConversation } from './texts';

/** The bots and the conversation with which a new account opens. Guests live on somebody else's computer. */
export function seedWorkspace(w: Workspace, isGuest: boolean): void {
  const [main] = firstBots.map((settings) => createBot(w, settings));
  if (!main) return;
  for (const message of firstConversation(isGuest)) addMessage(w, main.threadId, message);
}
