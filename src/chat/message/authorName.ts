import type { Message } from '../../engine/records/types';
import { translate } from '../../i18n/translate';

interface Names {
  you: string;
  bot: string;
}

/**
 * Returns the name of a message's author: the user, the bot, or the person who wrote it in a
 * shared conversation. Nobody has written the prompt of an automation.
 */
export function authorName(message: Message | undefined, { you, bot }: Names): string {
  if (message?.fromName) return message.fromName;
  if (message?.role !== 'user') return bot;
  return message.automation ? translate('Автоматизация') : you;
}
