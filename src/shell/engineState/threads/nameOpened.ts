import type { Bot } from '../../../engine/records/types';
import type { InnerContext } from '../context';
import { loadLaterHalf } from '../later';
import { findThread, hasThread } from './bots';

/** The engine names only the threads touched last: asks for those that are open here and older. */
export async function nameOpened(context: InnerContext, told: Bot[]): Promise<Bot[]> {
  const { allBots } = context.core.get();
  const unnamed = [...context.opened].filter(
    ([threadId, botId]) =>
      told.some((bot) => bot.id === botId && !hasThread(bot, threadId)) &&
      !findThread(allBots, botId, threadId)?.archivedAt,
  );
  return unnamed[0] ? (await loadLaterHalf()).addUnnamed(context, told, unnamed) : told;
}
