/*
 * Searches the threads in the bot's own record, without asking the engine. Titles are translated
 * before they are compared, so the search matches what the user sees.
 */
import type { Bot } from '../../../engine/records/types';
import { includesText } from '../../../i18n/includesText';
import { translate } from '../../../i18n/translate';
import { getMainThreadId } from '../../../shell/engineState/threads/bots';
import { displayThreadTitle } from '../../mainBot';

export interface FoundThread {
  threadId: string;
  title: string;
}

/** Returns the bot's active threads whose title contains the search text, newest first. */
export function findThreads(bot: Bot, search: string): FoundThread[] {
  const main = getMainThreadId(bot);
  // The filter returns a new array, so the sort does not reorder bot.tasks. A thread without
  // updatedAt is placed by createdAt.
  return bot.tasks
    .filter((task) => !task.archivedAt)
    .sort((one, other) => (other.updatedAt ?? other.createdAt) - (one.updatedAt ?? one.createdAt))
    .map(({ threadId, title }) => ({
      threadId,
      title: threadId === main ? translate('Основной чат') : displayThreadTitle(title),
    }))
    .filter(({ title }) => includesText(title, search));
}
