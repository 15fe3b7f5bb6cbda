import { displayThreadTitle } from '../../../bots/mainBot';
import type { Bot, Thread } from '../../../engine/records/types';
import { translate } from '../../../i18n/translate';
import { getMainThreadId } from '../../../shell/engineState/threads/bots';

export interface PhoneThread {
  threadId: string;
  title: string;
  /** 0 hides the time. */
  at: number;
  isBusy: boolean;
}

/** Returns the threads that can be moved into folders. */
export function listMovableThreads(bot: Bot): Thread[] {
  const mainId = getMainThreadId(bot);
  return bot.tasks.filter(
    ({ threadId, archivedAt, automation }) => !archivedAt && !automation && threadId !== mainId,
  );
}

/** Lists the main thread first, then all other threads that are not archived. */
export function listPhoneThreads(bot: Bot): PhoneThread[] {
  const mainId = getMainThreadId(bot);
  const main = { threadId: mainId, title: translate('Основной чат'), at: 0, isBusy: false };
  const others = bot.tasks
    .filter((thread) => !thread.archivedAt && thread.threadId !== mainId)
    .map(({ threadId, title, updatedAt, createdAt, busy }) => ({
      threadId,
      title: displayThreadTitle(title),
      at: updatedAt ?? createdAt,
      isBusy: busy,
    }));
  return [main, ...others];
}
