import type { Bot } from '../../../engine/records/types';
import { getMainThreadId } from '../../../shell/engineState/threads/bots';

export interface FinishedBot {
  bot: Bot;
  /** The thread in which the bot last worked. */
  threadId: string;
}

const findBusyThreadId = (bot: Bot): string | undefined =>
  bot.tasks.find((task) => task.busy)?.threadId ?? (bot.busy ? getMainThreadId(bot) : undefined);

/**
 * Returns a function that compares each list of bots with the previous one and returns the bots
 * that have finished all their work.
 */
export function createFinishedBotFinder(): (bots: Bot[]) => FinishedBot[] {
  const busyThreads = new Map<string, string | undefined>();
  return (bots) =>
    bots.flatMap((bot) => {
      const previousThreadId = busyThreads.get(bot.id);
      const currentThreadId = findBusyThreadId(bot);
      busyThreads.set(bot.id, currentThreadId);
      return previousThreadId && !currentThreadId ? [{ bot, threadId: previousThreadId }] : [];
    });
}
