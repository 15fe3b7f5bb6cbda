import type { Bot } from '../../../engine/records/types';
import { sameJson } from '../sameJson';
import { hasThread } from './bots';

export const isDefaultThread = (bots: Bot[], threadId: string) => {
  const bot = bots.find((other) => other.isDefault);
  return bot !== undefined && hasThread(bot, threadId);
};

/** Takes in a bot as the stream tells it. Its messages are kept elsewhere and not sent again. */
export function replaceBot(bots: Bot[], bot: Bot, hasChangedTasksOnly: boolean): Bot[] {
  const at = bots.findIndex((other) => other.id === bot.id);
  const old = bots[at];
  if (!old) return [...bots, bot];
  const isTold = (threadId: string) => bot.tasks.some((task) => task.threadId === threadId);
  const untold = hasChangedTasksOnly ? old.tasks.filter((task) => !isTold(task.threadId)) : [];
  const { messages, hasMore } = old;
  const next = { ...bot, tasks: [...untold, ...bot.tasks], messages, hasMore };
  return sameJson(old, next) ? bots : bots.with(at, next);
}
