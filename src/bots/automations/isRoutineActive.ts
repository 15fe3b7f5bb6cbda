import type { Bot, Routine } from '../../engine/records/types';
import { isArchivedBot } from '../../shell/engineState/threads/bots';

/** Routines of archived bots do not run until the bot is restored. */
export const hasArchivedBot = ({ botId }: Pick<Routine, 'botId'>, allBots: Bot[]): boolean =>
  allBots.some((bot) => bot.id === botId && isArchivedBot(bot));

export const isRoutineActive = (routine: Routine, allBots: Bot[]): boolean =>
  routine.enabled && !hasArchivedBot(routine, allBots);
