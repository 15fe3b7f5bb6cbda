import { useEffect, useState } from 'react';
import { useStore } from '../../../shell/kit/useStore';
import { openThread } from '../../../shell/screens/openThread';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { createFinishedBotFinder } from './createFinishedBotFinder';
import { closeNotificationOnceRead, notifyFinished } from './notifyFinished';

/** Shows a system notification when a bot finishes while the page is in the background. */
export function BotDoneNotifications(): null {
  const { engine, workspaceStore } = useWorkspace();
  const bots = useStore(engine, (state) => state.bots);
  const [findFinished] = useState(createFinishedBotFinder);
  useEffect(() => {
    for (const finished of findFinished(bots)) {
      const closeNotification = notifyFinished(finished, (botId, threadId) =>
        openThread(engine, botId, threadId),
      );
      if (closeNotification)
        closeNotificationOnceRead(workspaceStore, finished.threadId, closeNotification);
    }
  }, [bots, engine, workspaceStore, findFinished]);
  return null;
}
