import { translate } from '../../../i18n/translate';
import type { WorkspaceStore } from '../../../shell/stores/types';
import { isBotNotifyOn } from './botNotify';
import type { FinishedBot } from './createFinishedBotFinder';
import { isOtherWindowVisible } from './visibleWindows';

export const canNotify = () => 'Notification' in window && Notification.permission === 'granted';

/**
 * Notifies the user that a bot has finished, if the page is hidden and notifications are enabled
 * for this bot. Returns a function that closes the notification, or null if none was shown.
 */
export function notifyFinished(
  { bot, threadId }: FinishedBot,
  openThread: (botId: string, threadId: string) => void,
  tag = `tolva-r18-${bot.id}`,
): (() => void) | null {
  if (!isBotNotifyOn(bot.id) || !document.hidden || !canNotify()) return null;
  const options = {
    body: translate('Готово — откройте чат, чтобы посмотреть ответ.'),
    // A new notification replaces the previous one with the same tag.
    tag,
    data: { botId: bot.id, threadId },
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
    // Mobile browsers allow notifications only from the service worker.
    const worker = navigator.serviceWorker?.ready;
    worker
      ?.then((registration) => registration.showNotification(bot.name, options))
      .catch(() => {});
    return () => {
      worker
        ?.then((registration) => registration.getNotifications({ tag: options.tag }))
        .then((notifications) => {
          for (const item of notifications) if (item.data?.threadId === threadId) item.close();
        })
        .catch(() => {});
    };
  }
}

/** Like `notifyFinished()`, but leaves it to another window if the user sees one. */
export const notifyUnlessSeen = async (...args: Parameters<typeof notifyFinished>) =>
  document.hidden && !(await isOtherWindowVisible()) ? notifyFinished(...args) : null;

/** How long an unread answer takes at most to appear in the inbox. */
const inboxDelayMs = 15_000;

/** Closes the notification when its answer has been read, even if that was on another device. */
export function closeNotificationOnceRead(
  { get, subscribe }: Pick<WorkspaceStore, 'get' | 'subscribe'>,
  threadId: string,
  closeNotification: () => void,
): void {
  const isInInbox = () =>
    get().inbox.some(({ read, origin }) => !read && origin?.threadId === threadId);
  let wasInInbox = isInInbox();
  const finish = () => {
    unsubscribe();
    clearTimeout(timer);
    closeNotification();
  };
  const unsubscribe = subscribe(() => {
    if (isInInbox()) wasInInbox = true;
    else if (wasInInbox) finish();
  });
  // If another device has displayed the answer immediately, it never appears in the inbox. The
  // notification is then closed after this time.
  const timer = setTimeout(() => {
    if (!isInInbox() && get().inboxError === null) finish();
  }, inboxDelayMs);
}
