import { emitPageEvent } from '../engine/pageEvents';
import type { Bot } from '../engine/records/types';

/** What somebody has lent is not lent on. */
export const canShare = (bot: Pick<Bot, 'shared'> | null | undefined): boolean => !bot?.shared;

/** Opens the sharing of a bot, once the window in which it was wished for has closed. */
export function shareBot(botId: string): void {
  window.setTimeout(() => emitPageEvent('tolva:r19', { view: 'share', botId }));
}
