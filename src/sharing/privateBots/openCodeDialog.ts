import { emitPageEvent } from '../../engine/pageEvents';
import { botCatalog } from './botCatalog';
import { loadBotCatalog } from './loadBotCatalog';

/**
 * Opens the dialog for all kinds of codes and links. If no private bots are offered to the
 * account, opens the one for invitations only.
 */
export async function openCodeDialog(): Promise<void> {
  // The catalogue may not have loaded yet.
  const { available } = botCatalog.get().probed ? botCatalog.get() : await loadBotCatalog();
  if (available) emitPageEvent('tolva:r20c', { view: 'activate' });
  else emitPageEvent('tolva:r19', { view: 'code' });
}
