import type { Bot, Thread } from '../../engine/records/types';
import { translate } from '../../i18n/translate';

/** What stands under the bot's name: which of its threads is open. */
export function threadLine(
  bot: Pick<Bot, 'mainThreadId' | 'threadId' | 'shared'> | null,
  thread: Pick<Thread, 'threadId' | 'title'> | null,
): string | null {
  const isMain = !thread || thread.threadId === (bot?.mainThreadId ?? bot?.threadId);
  const title = thread?.title.trim();
  if (isMain || !title) return bot?.shared ? null : translate('Основной чат');
  return title;
}
