import type { Bot, Thread } from '../../../engine/records/types';
import type { Selection } from '../types';

export const isArchivedBot = (bot: Bot) => bot.hidden === true;

/**
 * Separates the archived bots from the others. Archived bots that moved to another workspace are
 * in neither list.
 */
export function splitArchivedBots(bots: Bot[]): { bots: Bot[]; archivedBots: Bot[] } {
  return {
    bots: bots.filter((bot) => !isArchivedBot(bot)),
    archivedBots: bots.filter((bot) => isArchivedBot(bot) && !bot.movedAway),
  };
}

const findDefaultBot = (bots: Bot[]) => bots.find((bot) => bot.isDefault) ?? bots[0] ?? null;

/** Returns the bot that opens when the bot with the id `leavingId` disappears from the list. */
export const nextVisibleBot = (bots: Bot[], leavingId: string): Bot | null =>
  findDefaultBot(bots.filter((bot) => bot.id !== leavingId && !isArchivedBot(bot)));

export const getMainThreadId = (bot: Bot) => bot.mainThreadId ?? bot.threadId;

export const isBotBusy = ({ busy, tasks }: Pick<Bot, 'busy' | 'tasks'>) =>
  busy || tasks.some((task) => task.busy);

export const hasThread = (bot: Bot, threadId: string) =>
  bot.threadId === threadId ||
  bot.mainThreadId === threadId ||
  bot.tasks.some((task) => task.threadId === threadId);

export const findThread = (bots: Bot[], botId: string, threadId: string): Thread | undefined =>
  bots.find(({ id }) => id === botId)?.tasks.find((task) => task.threadId === threadId);

export const findBotByThread = (bots: Bot[], threadId: string) =>
  bots.find((bot) => hasThread(bot, threadId));

export const getMainSelection = (bot: Bot): Selection => ({
  botId: bot.id,
  threadId: getMainThreadId(bot),
});

/**
 * The engine's bot list contains only the recently used threads, so an older open thread has to
 * be added.
 */
export const addThread = (bots: Bot[], botId: string, thread: Thread): Bot[] =>
  bots.map((bot) =>
    bot.id === botId && !hasThread(bot, thread.threadId)
      ? { ...bot, tasks: [...bot.tasks, thread] }
      : bot,
  );

/**
 * Adds the opened threads to a newly loaded bot list. They count as idle, because the engine
 * always lists the threads that run or wait.
 */
export function keepOpenedThreads(
  before: Bot[],
  loaded: Bot[],
  opened: Map<string, string>,
): Bot[] {
  let bots = loaded;
  for (const [threadId, botId] of opened) {
    const thread = findThread(before, botId, threadId);
    if (thread && !thread.archivedAt) {
      bots = addThread(bots, botId, { ...thread, busy: false, waiting: undefined });
    }
  }
  return bots;
}

/** Keeps the selected thread while it exists, else selects the default bot. */
export function chooseSelection(bots: Bot[], current: Selection | null): Selection | null {
  const selected = current && bots.find((bot) => bot.id === current.botId);
  if (selected && !isArchivedBot(selected) && hasThread(selected, current.threadId)) return current;
  const next = findDefaultBot(bots.filter((bot) => !isArchivedBot(bot))) ?? findDefaultBot(bots);
  return next && getMainSelection(next);
}

export function getBusyThreads(bots: Bot[]): Record<string, boolean> {
  const busy: Record<string, boolean> = {};
  for (const bot of bots) {
    if (bot.busy) busy[bot.threadId] = true;
    for (const task of bot.tasks) if (task.busy) busy[task.threadId] = true;
  }
  return busy;
}
