import { displayThreadTitle } from '../../bots/mainBot';
import type { Bot, Thread } from '../../engine/records/types';
import { translate } from '../../i18n/translate';

/** Returns the name of the open thread for the line below the bot's name. */
export function getThreadLabel(
  bot: Pick<Bot, 'mainThreadId' | 'threadId' | 'shared'> | null,
  thread: Pick<Thread, 'threadId' | 'title'> | null,
): string | null {
  const isMain = !thread || thread.threadId === (bot?.mainThreadId ?? bot?.threadId);
  const title = thread?.title.trim();
  if (isMain || !title) return bot?.shared ? null : translate('Основной чат');
  return displayThreadTitle(title);
}
