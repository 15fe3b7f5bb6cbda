import { tell } from '../../engine/pageEvents';
import { botCatalog, hasLockedBots } from './catalog';

/** Asks for a code. That of an invitation shows first what it gives; that of a private bot just opens it. */
export function enterCode(): void {
  if (hasLockedBots(botCatalog.get())) tell('tolva:r20c', { view: 'activate' });
  else tell('tolva:r19', { view: 'code' });
}
