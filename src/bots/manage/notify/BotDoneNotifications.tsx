import { useEffect, useState } from 'react';
import { onPageEvent, type Reminder } from '../../../engine/pageEvents';
import { whileHidden } from '../../../engine/stream/openEventStream';
import { useStore } from '../../../shell/kit/useStore';
import { openThread } from '../../../shell/screens/openThread';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { isAnyBotNotifyOn } from './botNotify';
import { createFinishedBotFinder, type FinishedBot } from './createFinishedBotFinder';
import { canNotify, closeNotificationOnceRead, notifyUnlessSeen } from './notifyFinished';
import { ReminderNotice } from './ReminderNotice';
import { announceVisibleWindow } from './visibleWindows';
import { watchReminders } from './watchReminders';

whileHidden.needsEvents = () => canNotify() && isAnyBotNotifyOn();

/**
 * Tells the user of reminders, and shows a system notification when a bot finishes while the page
 * is in the background.
 */
export function BotDoneNotifications() {
  const { engine, workspaceStore } = useWorkspace();
  const bots = useStore(engine, (state) => state.bots);
  const [findFinished] = useState(createFinishedBotFinder);
  /** The threads of runs that end with a reminder, which has a notification of its own. */
  const [reminderRuns] = useState(() => new Set<string>());
  useEffect(announceVisibleWindow, []);
  useEffect(() => {
    const worker = navigator.serviceWorker;
    /** The service worker reports a click on a notification that it has shown for a page. */
    const onMessage = ({ data }: MessageEvent) => {
      if (data?.type === 'OPEN_CHAT') void openThread(engine, data.botId, data.threadId);
    };
    worker?.addEventListener('message', onMessage);
    return () => worker?.removeEventListener('message', onMessage);
  }, [engine]);
  useEffect(() => watchReminders({ engine, workspaceStore }), [engine, workspaceStore]);
  useEffect(
    () =>
      onPageEvent('tolva:reminder', (detail) => {
        reminderRuns.add((detail as Reminder).message.runThreadId ?? '');
      }),
    [reminderRuns],
  );
  useEffect(() => {
    async function notify(finished: FinishedBot): Promise<void> {
      const closeNotification = await notifyUnlessSeen(finished, (botId, threadId) =>
        openThread(engine, botId, threadId),
      );
      if (closeNotification)
        closeNotificationOnceRead(workspaceStore, finished.threadId, closeNotification);
    }
    for (const finished of findFinished(bots))
      if (!reminderRuns.delete(finished.threadId)) void notify(finished);
  }, [bots, engine, workspaceStore, findFinished, reminderRuns]);
  return <ReminderNotice />;
}
