import { emitPageEvent } from '../../engine/pageEvents';
import { botCatalog } from './catalog';
import { loadBotCatalog } from './loadCatalog';

/** Asks for a code or a link, of whatever it opens. */
export async function enterCode(): Promise<void> {
  // Right after the start it is not known yet whether there is a catalogue.
  const { available } = botCatalog.get().probed ? botCatalog.get() : await loadBotCatalog();
  if (available) emitPageEvent('tolva:r20c', { view: 'activate' });
  else emitPageEvent('tolva:r19', { view: 'code' });
}
