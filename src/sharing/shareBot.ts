import { emitPageEvent } from '../engine/pageEvents';
import type { Bot } from '../engine/records/types';

/** Only the owner of a bot can share it. */
export const canShare = (bot: Pick<Bot, 'shared'> | null | undefined): boolean => !bot?.shared;

/** Opens the share sheet of a bot after the current dialog has closed. */
export function openShareSheet(botId: string): void {
  window.setTimeout(() => emitPageEvent('tolva:r19', { view: 'share', botId }));
}
