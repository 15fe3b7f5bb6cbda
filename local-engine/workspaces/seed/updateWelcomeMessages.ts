import type { Workspace } from '../../context';
import { listBots } from '../bots/bots';
import { changeMessage } from '../threads/messages';
import { createWelcomeMessages } from './seedTexts';

/**
 * Sends the welcome messages to open pages again. Their text depends on whether the bot has a
 * model.
 */
export function updateWelcomeMessages(w: Workspace): void {
  const main = listBots(w).find(({ settings }) => settings.defaultBot);
  if (!main) return;
  const first = w.db.all<{ id: string }>(
    'SELECT id FROM messages WHERE threadId = ? AND accountId = ? ORDER BY seq LIMIT ?',
    main.threadId,
    w.accountId,
    createWelcomeMessages(false).length,
  );
  for (const { id } of first) changeMessage(w, main.threadId, id, () => ({}));
}
