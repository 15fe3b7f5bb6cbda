import type { Message } from '../../engine/records/types';

interface Names {
  you: string;
  bot: string;
}

/**
 * Returns the name of a message's author: the user, the bot, or the person who wrote it in a
 * shared conversation.
 */
export const authorName = (message: Message | undefined, { you, bot }: Names): string =>
  message?.fromName || (message?.role === 'user' ? you : bot);
