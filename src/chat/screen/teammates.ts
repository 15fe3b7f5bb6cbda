import type { Bot } from '../../engine/records/types';

const mostTeammates = 4;

const isWorking = (bot: Bot) => bot.busy || bot.tasks.some((thread) => thread.busy);

/** Other bots at work, as many as fit beside the conversation. */
export const busyTeammates = (bots: Bot[], selectedId: string | undefined): Bot[] =>
  bots.filter((bot) => bot.id !== selectedId && isWorking(bot)).slice(0, mostTeammates);
