import { tell } from '../engine/pageEvents';

/** Opens the sharing of a bot, once the window in which it was wished for has closed. */
export function shareBot(botId: string): void {
  window.setTimeout(() => tell('tolva:r19', { view: 'share', botId }));
}
