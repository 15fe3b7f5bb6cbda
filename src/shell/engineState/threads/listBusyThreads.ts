import type { Bot, Thread } from '../../../engine/records/types';
import { getMainThreadId } from './bots';

export interface BusyThread {
  botId: string;
  botName: string;
  threadId: string;
  title: string;
  /** The current activity, as the engine describes it. */
  status: string | null;
}

/**
 * Returns whether the main thread of a bot is running. This is assumed for each busy bot, unless
 * only another thread is running.
 */
function isMainThreadBusy(bot: Bot, main: Thread | undefined): boolean {
  if (!bot.busy) return false;
  return !main || main.busy || !bot.tasks.some((task) => task !== main && task.busy);
}

/** Lists each running thread once. */
export function listBusyThreads(
  bots: Bot[],
  activity: Readonly<Record<string, string>>,
): BusyThread[] {
  const busy = new Map<string, BusyThread>();
  for (const bot of bots) {
    const add = (threadId: string, title: string, activityText: string | undefined) => {
      if (busy.has(threadId)) return;
      const status = activity[threadId] ?? activityText ?? null;
      busy.set(threadId, { botId: bot.id, botName: bot.name, threadId, title, status });
    };
    const mainId = getMainThreadId(bot);
    const main = bot.tasks.find((task) => task.threadId === mainId);
    if (isMainThreadBusy(bot, main)) add(mainId, main?.title ?? bot.name, bot.activity);
    for (const task of bot.tasks) {
      if (task.busy && !task.archivedAt) add(task.threadId, task.title, task.activity);
    }
  }
  return [...busy.values()];
}
