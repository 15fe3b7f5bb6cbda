import { toPlainText } from '../../../engine/plainText';
import type { Bot, Message, Thread } from '../../../engine/records/types';
import { cutText } from '../../../engine/shortenText';
import { getMainThreadId, isBotBusy } from '../../engineState/threads/bots';
import type { EngineValues } from '../../engineState/types';

const updatedBots = new WeakMap<Bot, Bot>();

/**
 * Returns the bot with the current messages of its own thread. The messages in its record are as
 * old as the bot list. The result stays the same object until the bot or its messages change.
 */
export function withLatestMessages(bot: Bot, threads: EngineValues['threadsSeq70']): Bot {
  const messages = threads[bot.threadId] ?? bot.messages;
  if (messages === bot.messages) return bot;
  const known = updatedBots.get(bot);
  if (known?.messages === messages) return known;
  const latest = { ...bot, messages };
  updatedBots.set(bot, latest);
  return latest;
}

export const lastTextMessage = (bot: Pick<Bot, 'messages'>): Message | undefined =>
  bot.messages.findLast((message) => message.text.trim() !== '');

// Caches the previews, because a search reads those of all bots at each keystroke.
const previews = new WeakMap<Message, string>();

/** Matches table rows, code fences and HTML tags. */
const structure = /^ *\||- *\| *:?-|`{3}|~{3}|<[!/]?[a-z][\w-]*(?:[\s/][^<>]*)?>/im;

/** The beginning of the last message, without Markdown characters. */
export function botPreviewText(bot: Pick<Bot, 'messages'>): string {
  const message = lastTextMessage(bot);
  if (!message) return '';
  const known = previews.get(message);
  if (known !== undefined) return known;
  // An answer can be very long.
  const start = message.text.slice(0, 4000);
  const text = structure.test(start) ? toPlainText(start) : start;
  const preview = cutText(text.replace(/[#*_`>~[\]\s]+/g, ' ').trim(), 140);
  previews.set(message, preview);
  return preview;
}

/** The time of the latest activity in all threads of a bot, or 0 if it is unknown. */
export function botLastActivity(bot: Pick<Bot, 'messages' | 'tasks'>): number {
  return bot.tasks.reduce(
    (latest, { updatedAt, createdAt }) => Math.max(latest, updatedAt ?? createdAt),
    lastTextMessage(bot)?.at ?? 0,
  );
}

/** A thread that waits for the user has priority over one that is running. */
export function botStatus(bot: Pick<Bot, 'busy' | 'tasks'>): 'waiting' | 'working' | null {
  if (bot.tasks.some((task) => task.waiting && !task.archivedAt)) return 'waiting';
  return isBotBusy(bot) ? 'working' : null;
}

/** All open threads of a bot except the main one. */
export function getSideThreads(bot: Bot): Thread[] {
  const mainId = getMainThreadId(bot);
  return bot.tasks.filter((task) => !task.archivedAt && task.threadId !== mainId);
}

/** The threads that the folder list of a bot shows: the side threads that no automation started. */
export const getFolderThreads = (bot: Bot): Thread[] =>
  getSideThreads(bot).filter((thread) => !thread.automation);
