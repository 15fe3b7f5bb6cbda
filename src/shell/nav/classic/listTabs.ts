import { displayThreadTitle } from '../../../bots/mainBot';
import type { Bot } from '../../../engine/records/types';
import { translate } from '../../../i18n/translate';
import { mainThreadOf } from '../../engineState/threads/bots';
import type { Selection } from '../../engineState/types';

export interface Tab extends Selection {
  bot: Bot;
  title: string;
  isMain: boolean;
  isBusy: boolean;
}

/** The tabs of the threads that were opened; a thread whose bot is gone has none. */
export function listTabs(bots: Bot[], threads: Selection[]): Tab[] {
  return threads.flatMap(({ botId, threadId }) => {
    const bot = bots.find(({ id }) => id === botId);
    if (!bot) return [];
    const isMain = threadId === mainThreadOf(bot);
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
