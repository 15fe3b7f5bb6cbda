import type { Bot } from '../../../engine/records/types';
import { holdsText } from '../../../i18n/holdsText';
import { translate } from '../../../i18n/translate';
import { getMainThreadId } from '../../../shell/engineState/threads/bots';
import { displayThreadTitle } from '../../mainBot';

export interface FoundThread {
  threadId: string;
  title: string;
}

/** The bot's open threads with this text in their title, the newest first. */
export function findThreads(bot: Bot, search: string): FoundThread[] {
  const main = getMainThreadId(bot);
  return bot.tasks
    .filter((task) => !task.archivedAt)
    .sort((one, other) => (other.updatedAt ?? other.createdAt) - (one.updatedAt ?? one.createdAt))
    .map(({ threadId, title }) => ({
      threadId,
      title: threadId === main ? translate('Основной чат') : displayThreadTitle(title),
    }))
    .filter(({ title }) => holdsText(title, search));
}
