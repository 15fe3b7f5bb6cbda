import type { Bot } from '../../engine/records/types';

const MAX_TEAMMATES = 4;

const isWorking = (bot: Bot) => bot.busy || bot.tasks.some((thread) => thread.busy);

/** Returns the other bots that are working, as many as fit next to the conversation. */
export const findBusyTeammates = (bots: Bot[], selectedId: string | undefined): Bot[] =>
  bots.filter((bot) => bot.id !== selectedId && isWorking(bot)).slice(0, MAX_TEAMMATES);
