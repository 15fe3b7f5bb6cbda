import { cutText } from '../../../engine/records/coerce';
import type { Bot, Message, Thread } from '../../../engine/records/types';
import { isBotBusy, mainThreadOf } from '../../engineState/threads/bots';
import type { EngineValues } from '../../engineState/types';

const current = new WeakMap<Bot, Bot>();

/**
 * The bot with the messages of its own thread as they are now; those in its record are as old as
 * the list of bots. Gives the same object until one of the two changes.
 */
export function withLatestMessages(bot: Bot, threads: EngineValues['threadsSeq70']): Bot {
  const messages = threads[bot.threadId] ?? bot.messages;
  if (messages === bot.messages) return bot;
  const known = current.get(bot);
  if (known?.messages === messages) return known;
  const latest = { ...bot, messages };
  current.set(bot, latest);
  return latest;
}

export const lastTextMessage = (bot: Pick<Bot, 'messages'>): Message | undefined =>
  bot.messages.findLast((message) => message.text.trim() !== '');

// A search asks for the preview of every bot at each keystroke, and an answer may be long.
const previews = new WeakMap<Message, string>();

/** The beginning of the last message, without the marks of Markdown. */
export function botPreviewText(bot: Pick<Bot, 'messages'>): string {
  const message = lastTextMessage(bot);
  if (!message) return '';
  const known = previews.get(message);
  if (known !== undefined) return known;
  // An answer may be a whole book.
  const start = message.text.slice(0, 4000);
  const preview = cutText(start.replace(/[#*_`>~[\]\s]+/g, ' ').trim(), 140);
  previews.set(message, preview);
  return preview;
}

/** When something last happened in any of its threads; 0 when nothing is known. */
export function botLastActivity(bot: Pick<Bot, 'messages' | 'tasks'>): number {
  return bot.tasks.reduce(
    (latest, { updatedAt, createdAt }) => Math.max(latest, updatedAt ?? createdAt),
    lastTextMessage(bot)?.at ?? 0,
  );
}

/** A thread that waits for the user matters more than one that works. */
export function botStatus(bot: Pick<Bot, 'busy' | 'tasks'>): 'waiting' | 'working' | null {
  if (bot.tasks.some((task) => task.waiting && !task.archivedAt)) return 'waiting';
  return isBotBusy(bot) ? 'working' : null;
}

/** The threads beside the main one. */
export function sideThreads(bot: Bot): Thread[] {
  const mainId = mainThreadOf(bot);
  return bot.tasks.filter((task) => !task.archivedAt && task.threadId !== mainId);
}
