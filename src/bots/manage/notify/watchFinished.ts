import type { Bot } from '../../../engine/records/types';
import { getMainThreadId } from '../../../shell/engineState/threads/bots';

export interface FinishedBot {
  bot: Bot;
  /** Where it was seen at work last. */
  threadId: string;
}

const busyThreadOf = (bot: Bot): string | undefined =>
  bot.tasks.find((task) => task.busy)?.threadId ?? (bot.busy ? getMainThreadId(bot) : undefined);

/** Looks at each list of bots and gives those that were at work and have ended all of it. */
export function watchFinished(): (bots: Bot[]) => FinishedBot[] {
  const busyThreads = new Map<string, string | undefined>();
  return (bots) =>
    bots.flatMap((bot) => {
      const before = busyThreads.get(bot.id);
      const now = busyThreadOf(bot);
      busyThreads.set(bot.id, now);
      return before && !now ? [{ bot, threadId: before }] : [];
    });
}
