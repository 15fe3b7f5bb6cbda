import { translate } from '../../../i18n/translate';
import { isBotNotifyOn } from './botNotify';
import type { FinishedBot } from './watchFinished';

const canNotify = () => 'Notification' in window && Notification.permission === 'granted';

/** Tells of a bot that the user waits for, while they look at something else. */
export function notifyFinished(
  { bot, threadId }: FinishedBot,
  openThread: (botId: string, threadId: string) => void,
): void {
  if (!isBotNotifyOn(bot.id) || !document.hidden || !canNotify()) return;
  const options = {
    body: translate('Готово — откройте чат, чтобы посмотреть ответ.'),
    // A newer one of the same bot takes the place of the older.
    tag: `tolva-r18-${bot.id}`,
  };
  try {
    const notification = new Notification(bot.name, options);
    notification.onclick = () => {
      window.focus();
      openThread(bot.id, threadId);
      notification.close();
    };
  } catch {
    // Phones let only the service worker notify.
    navigator.serviceWorker?.ready
      .then((worker) => worker.showNotification(bot.name, options))
      .catch(() => {});
  }
}
