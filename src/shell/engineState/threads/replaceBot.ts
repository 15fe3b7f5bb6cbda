/*
 * Merges a bot that arrives without messages into the bot list, and tells whether a thread belongs
 * to the default bot.
 */
import type { Bot } from '../../../engine/records/types';
import { sameJson } from '../sameJson';
import { hasThread } from './bots';

export const isDefaultThread = (bots: Bot[], threadId: string) => {
  const bot = bots.find((other) => other.isDefault);
  return bot !== undefined && hasThread(bot, threadId);
};

/** Replaces a bot with its version from the event stream, which does not contain its messages. */
export function replaceBot(bots: Bot[], bot: Bot, hasChangedTasksOnly: boolean): Bot[] {
  const at = bots.findIndex((other) => other.id === bot.id);
  const old = bots[at];
  // An unknown id gives the index -1 and thus no old entry, so the bot is appended.
  if (!old) return [...bots, bot];
  const isIncluded = (threadId: string) => bot.tasks.some((task) => task.threadId === threadId);
  // A partial update keeps the threads it leaves out and puts them first: old `x`, `y` and new `y`
  // give `x`, `y`. A full one drops `x`.
  const otherTasks = hasChangedTasksOnly
    ? old.tasks.filter((task) => !isIncluded(task.threadId))
    : [];
  const { messages, hasMore } = old;
  const next = { ...bot, tasks: [...otherTasks, ...bot.tasks], messages, hasMore };
  // An unchanged bot returns the same array, so a comparison by reference sees no change.
  return sameJson(old, next) ? bots : bots.with(at, next);
}
