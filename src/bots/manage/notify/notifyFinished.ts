import { translate } from '../../../i18n/translate';
import { isBotNotifyOn } from './botNotify';
import type { FinishedBot } from './watchFinished';

const canNotify = () => 'Notification' in window && Notification.permission === 'granted';

/** Tells of a bot that the user waits for, while they look at something else. Gives the way to take
 * the notice back, or null where none is shown. */
export function notifyFinished(
  { bot, threadId }: FinishedBot,
  openThread: (botId: string, threadId: string) => void,
): (() => void) | null {
  if (!isBotNotifyOn(bot.id) || !document.hidden || !canNotify()) return null;
  const options = {
    body: translate('Готово — откройте чат, чтобы посмотреть ответ.'),
    // A newer one of the same bot takes the place of the older.
    tag: `tolva-r18-${bot.id}`,
    data: threadId,
  };
  try {
    const notification = new Notification(bot.name, options);
    notification.onclick = () => {
      window.focus();
      openThread(bot.id, threadId);
      notification.close();
    };
    return () => notification.close();
  } catch {
    // Phones let only the service worker notify.
    const worker = navigator.serviceWorker?.ready;
    worker?.then((ready) => ready.showNotification(bot.name, options)).catch(() => {});
    return () => {
      worker
        ?.then((ready) => ready.getNotifications({ tag: options.tag }))
        .then((shown) => {
          for (const one of shown) if (one.data === threadId) one.close();
        })
        .catch(() => {});
    };
  }
}
