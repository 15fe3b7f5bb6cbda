import type { Bot } from '../../../engine/records/types';
import type { InnerContext } from '../context';
import { loadDeferredEngineState } from '../lazyEngineState';
import { findThread, hasThread } from './bots';

/** Adds opened threads to a newly loaded bot list, which contains only the recently used ones. */
export async function addOpenedThreads(context: InnerContext, bots: Bot[]): Promise<Bot[]> {
  const { allBots } = context.core.get();
  const missing = [...context.recentThreads].filter(
    ([threadId, botId]) =>
      bots.some((bot) => bot.id === botId && !hasThread(bot, threadId)) &&
      !findThread(allBots, botId, threadId)?.archivedAt,
  );
  return missing[0]
    ? (await loadDeferredEngineState()).addMissingThreads(context, bots, missing)
    : bots;
}
