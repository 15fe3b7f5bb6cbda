import type { WorkspaceStore } from '../../../shell/stores/types';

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
