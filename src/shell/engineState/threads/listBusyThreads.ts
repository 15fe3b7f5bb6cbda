import type { Bot, Thread } from '../../../engine/records/types';
import { mainThreadOf } from './bots';

export interface BusyThread {
  botId: string;
  botName: string;
  threadId: string;
  title: string;
  /** What it is doing, in the engine's words. */
  status: string | null;
}

/** A bot counts as busy for its main thread, unless that one rests and another works. */
function isMainThreadBusy(bot: Bot, main: Thread | undefined): boolean {
  if (!bot.busy) return false;
  return !main || main.busy || !bot.tasks.some((task) => task !== main && task.busy);
}

/** Every thread that works right now, once. */
export function listBusyThreads(
  bots: Bot[],
  activity: Readonly<Record<string, string>>,
): BusyThread[] {
  const busy = new Map<string, BusyThread>();
  for (const bot of bots) {
    const add = (threadId: string, title: string, told: string | undefined) => {
      if (busy.has(threadId)) return;
      const status = activity[threadId] ?? told ?? null;
      busy.set(threadId, { botId: bot.id, botName: bot.name, threadId, title, status });
    };
    const mainId = mainThreadOf(bot);
    const main = bot.tasks.find((task) => task.threadId === mainId);
    if (isMainThreadBusy(bot, main)) add(mainId, main?.title ?? bot.name, bot.activity);
    for (const task of bot.tasks) {
      if (task.busy && !task.archivedAt) add(task.threadId, task.title, task.activity);
    }
  }
  return [...busy.values()];
}
