import type { Workspace } from '../../context';
import { listBots } from '../bots/bots';
import { changeMessage } from '../threads/messages';
import { firstConversation } from './texts';

/** Lets open pages read the first conversation anew, which speaks of the model that its bot has. */
export function retellTour(w: Workspace): void {
  const main = listBots(w).find(({ settings }) => settings.defaultBot);
  if (!main) return;
  const first = w.db.all<{ id: string }>(
    'SELECT id FROM messages WHERE threadId = ? AND accountId = ? ORDER BY seq LIMIT ?',
    main.threadId,
    w.accountId,
    firstConversation(false).length,
  );
  for (const { id } of first) changeMessage(w, main.threadId, id, () => ({}));
}
