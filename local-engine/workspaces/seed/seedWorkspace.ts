import type { Workspace } from '../../context';
import { createBot } from '../bots/bots';
import { addMessage } from '../threads/messages';
import { createWelcomeMessages, seedBots } from './seedTexts';

/**
 * Creates the bots and the welcome conversation of a new account. `isGuest` is true for accounts
 * on another person's computer.
 */
export function seedWorkspace(w: Workspace, isGuest: boolean): void {
  const [main] = seedBots.map((settings) => createBot(w, settings));
  if (!main) return;
  for (const message of createWelcomeMessages(isGuest)) addMessage(w, main.threadId, message);
}
