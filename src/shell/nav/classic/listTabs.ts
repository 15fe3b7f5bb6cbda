/*
 * Joins opened threads with the bots and thread records they refer to, and keeps the order of the
 * threads it is given.
 */
import { displayThreadTitle } from '../../../bots/mainBot';
import type { Bot } from '../../../engine/records/types';
import { translate } from '../../../i18n/translate';
import { getMainThreadId } from '../../engineState/threads/bots';
import type { Selection } from '../../engineState/types';

export interface Tab extends Selection {
  bot: Bot;
  title: string;
  isMain: boolean;
  isBusy: boolean;
}

/** Returns a tab for each opened thread whose bot still exists. */
export function listTabs(bots: Bot[], threads: Selection[]): Tab[] {
  // flatMap drops a thread whose bot is missing, because an empty array adds nothing to the
  // result.
  return threads.flatMap(({ botId, threadId }) => {
    const bot = bots.find(({ id }) => id === botId);
    if (!bot) return [];
    const isMain = threadId === getMainThreadId(bot);
    // May be undefined; the tab stays, with a default title.
    const thread = bot.tasks.find((task) => task.threadId === threadId);
    const ownTitle = thread?.title ? displayThreadTitle(thread.title) : translate('Диалог');
    return {
      botId,
      threadId,
      bot,
      title: isMain ? translate('Главный ★') : ownTitle,
      isMain,
      isBusy: Boolean(thread?.busy || (isMain && bot.busy)),
    };
  });
}
