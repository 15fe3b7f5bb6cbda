import type { Message } from '../../engine/records/types';

interface Names {
  you: string;
  bot: string;
}

/** Who has said something: the bot, the person who reads, or somebody whose words came with a shared
 * conversation. */
export const authorName = (message: Message | undefined, { you, bot }: Names): string =>
  message?.fromName || (message?.role === 'user' ? you : bot);
