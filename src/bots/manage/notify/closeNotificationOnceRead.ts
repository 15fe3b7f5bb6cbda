import type { WorkspaceStore } from '../../../shell/stores/types';

/** An answer that is still unread after this time is in the inbox. */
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
  // An answer that another device displayed immediately never gets into the inbox.
  const timer = setTimeout(() => {
    if (!isInInbox() && get().inboxError === null) finish();
  }, inboxDelayMs);
}
