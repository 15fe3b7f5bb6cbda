import type { Bot, Routine } from '../../engine/records/types';
import { isArchivedBot } from '../../shell/engineState/threads/bots';

/** A bot in the archive does nothing by itself until it comes back. */
export const restsInArchive = ({ botId }: Pick<Routine, 'botId'>, allBots: Bot[]): boolean =>
  allBots.some((bot) => bot.id === botId && isArchivedBot(bot));

export const isAtWork = (routine: Routine, allBots: Bot[]): boolean =>
  routine.enabled && !restsInArchive(routine, allBots);
