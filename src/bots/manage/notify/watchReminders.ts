import type { InboxItem } from '../../../engine/records/workspaceTypes';
import { createStore } from '../../../engine/store';
import type { EngineState } from '../../../shell/engineState/types';
import { closeDialogs } from '../../../shell/kit/closeTopDialog';
import { lazyFunctions } from '../../../shell/screens/lazyFunctions';
import { openThread } from '../../../shell/screens/openThread';
import type { WorkspaceParts } from '../../../shell/screens/useWorkspace';
import { isChatVisible, watchChatCover } from '../../../shell/screens/visibleChat';
import type { WorkspaceStore } from '../../../shell/stores/types';
import { notifyUnlessSeen } from './notifyFinished';

type Parts = Pick<WorkspaceParts, 'engine' | 'workspaceStore'>;

export interface WaitingReminder {
  /** The id of its row in the inbox. */
  id: string;
  botId: string;
  threadId: string;
  messageId: string;
  text: string;
  /** Its row is that of a question, which opening the chat does not mark as read. */
  isQuestion: boolean;
}

/** The reminders that the user has not read, the oldest first. */
export const waitingReminders = createStore<{ line: WaitingReminder[] }>({ line: [] });

/** The reminders that the user has seen on this page. The engine may learn of it later. */
const seenIds = new Set<string>();

const listUnread = (inbox: InboxItem[]): WaitingReminder[] =>
  inbox
    .flatMap(({ id, kind, read, origin, reminder }) =>
      reminder && origin && !read && !seenIds.has(id)
        ? { id, botId: origin.botId, ...reminder, isQuestion: kind !== 'answer' }
        : [],
    )
    .reverse();

/** Shows a reminder in its chat, also if that was open behind a dialog or at an older message. */
export async function openReminder(
  engine: EngineState,
  { botId, threadId, messageId }: WaitingReminder,
): Promise<void> {
  const wasOpen = engine.get().selection?.threadId === threadId;
  await openThread(engine, botId, threadId);
  await closeDialogs();
  // Another chat opens at its end, where the reminder is.
  if (wasOpen) await lazyFunctions.showMessage(engine, { botId, threadId, id: messageId });
}

/** Marks a reminder as read. If the request fails, it stays in the inbox. */
export function closeReminder(
  { markInbox }: Pick<WorkspaceStore, 'markInbox'>,
  { id }: WaitingReminder,
): void {
  seenIds.add(id);
  waitingReminders.set(({ line }) => ({ line: line.filter((one) => one.id !== id) }));
  void markInbox(id, 'read').catch(() => {});
}

/**
 * Keeps `waitingReminders` up to date, and notifies the user of them while the page is hidden. The
 * inbox tells which ones have been read, here or anywhere else. Returns a function that stops this.
 */
export function watchReminders({ engine, workspaceStore }: Parts): () => void {
  const notifications = new Map<string, ReturnType<typeof notifyUnlessSeen>>();

  function notify(reminder: WaitingReminder): void {
    const { id, botId, threadId } = reminder;
    const bot = engine.get().bots.find((one) => one.id === botId);
    if (!bot || notifications.has(id)) return;
    const open = () => void openReminder(engine, reminder);
    notifications.set(id, notifyUnlessSeen({ bot, threadId }, open, `tolva-reminder-${id}`));
  }

  function update(): void {
    const unread = listUnread(workspaceStore.get().inbox);
    const shownThreadId =
      unread.length > 0 && isChatVisible() ? engine.get().selection?.threadId : undefined;
    const line = unread.filter(({ threadId }) => threadId !== shownThreadId);
    for (const reminder of unread) {
      if (line.includes(reminder)) notify(reminder);
      else if (reminder.isQuestion) closeReminder(workspaceStore, reminder);
    }
    for (const [id, notification] of notifications) {
      if (line.some((one) => one.id === id)) continue;
      notifications.delete(id);
      void notification.then((close) => close?.());
    }
    const known = waitingReminders.get().line;
    const isSame = line.length === known.length && line.every(({ id }, at) => id === known[at]?.id);
    if (!isSame) waitingReminders.set({ line });
  }

  update();
  // Opening another chat changes the page too.
  const stops = [workspaceStore.subscribe(update), watchChatCover(update)];
  return () => {
    for (const stop of stops) stop();
    waitingReminders.set({ line: [] });
  };
}
