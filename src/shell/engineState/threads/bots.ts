import type { Bot, Thread } from '../../../engine/records/types';
import type { Selection } from '../types';

export const isArchivedBot = (bot: Bot) => bot.hidden === true;

/** Archived bots that moved to another workspace are in neither list. */
export function splitArchivedBots(bots: Bot[]): { bots: Bot[]; archivedBots: Bot[] } {
  return {
    bots: bots.filter((bot) => !isArchivedBot(bot)),
    archivedBots: bots.filter((bot) => isArchivedBot(bot) && !bot.movedAway),
  };
}

const preferDefault = (bots: Bot[]) => bots.find((bot) => bot.isDefault) ?? bots[0] ?? null;

/** Where to go when this bot leaves the list. */
export const nextVisibleBot = (bots: Bot[], leavingId: string): Bot | null =>
  preferDefault(bots.filter((bot) => bot.id !== leavingId && !isArchivedBot(bot)));

export const mainThreadOf = (bot: Bot) => bot.mainThreadId ?? bot.threadId;

export const isBotBusy = ({ busy, tasks }: Pick<Bot, 'busy' | 'tasks'>) =>
  busy || tasks.some((task) => task.busy);

export const hasThread = (bot: Bot, threadId: string) =>
  bot.threadId === threadId ||
  bot.mainThreadId === threadId ||
  bot.tasks.some((task) => task.threadId === threadId);

export const findThread = (bots: Bot[], botId: string, threadId: string): Thread | undefined =>
  bots.find(({ id }) => id === botId)?.tasks.find((task) => task.threadId === threadId);

export const botOfThread = (bots: Bot[], threadId: string) =>
  bots.find((bot) => hasThread(bot, threadId));

export const mainSelectionOf = (bot: Bot): Selection => ({
  botId: bot.id,
  threadId: mainThreadOf(bot),
});

/** The engine names only the threads touched last, and the one that is read may be an old one. */
export const addThread = (bots: Bot[], botId: string, thread: Thread): Bot[] =>
  bots.map((bot) =>
    bot.id === botId && !hasThread(bot, thread.threadId)
      ? { ...bot, tasks: [...bot.tasks, thread] }
      : bot,
  );

/** The bots as they were told now, and the threads that were opened as they were known before. The
 * engine always names those that run or wait. */
export function keepOpened(before: Bot[], told: Bot[], opened: Map<string, string>): Bot[] {
  let bots = told;
  for (const [threadId, botId] of opened) {
    const thread = findThread(before, botId, threadId);
    if (thread && !thread.archivedAt) {
      bots = addThread(bots, botId, { ...thread, busy: false, waiting: undefined });
    }
  }
  return bots;
}

/** Keeps the open thread while it is there, else opens the default bot. */
export function chooseSelection(bots: Bot[], current: Selection | null): Selection | null {
  const selected = current && bots.find((bot) => bot.id === current.botId);
  if (selected && !isArchivedBot(selected) && hasThread(selected, current.threadId)) return current;
  const next = preferDefault(bots.filter((bot) => !isArchivedBot(bot))) ?? preferDefault(bots);
  return next && mainSelectionOf(next);
}

export function busyThreadsOf(bots: Bot[]): Record<string, boolean> {
  const busy: Record<string, boolean> = {};
  for (const bot of bots) {
    if (bot.busy) busy[bot.threadId] = true;
    for (const task of bot.tasks) if (task.busy) busy[task.threadId] = true;
  }
  return busy;
}
