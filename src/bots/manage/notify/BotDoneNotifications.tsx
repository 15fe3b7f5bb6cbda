import { useEffect, useState } from 'react';
import { useStore } from '../../../shell/kit/useStore';
import { openThread } from '../../../shell/screens/openThread';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { notifyFinished } from './notifyFinished';
import { watchFinished } from './watchFinished';
import { withdrawOnceRead } from './withdrawOnceRead';

/** Tells by the system's own notices when a bot has finished behind the user's back. */
export function BotDoneNotifications(): null {
  const { engine, workspaceStore } = useWorkspace();
  const bots = useStore(engine, (state) => state.bots);
  const [findFinished] = useState(watchFinished);
  useEffect(() => {
    for (const finished of findFinished(bots)) {
      const withdraw = notifyFinished(finished, (botId, threadId) =>
        openThread(engine, botId, threadId),
      );
      if (withdraw) withdrawOnceRead(workspaceStore, finished.threadId, withdraw);
    }
  }, [bots, engine, workspaceStore, findFinished]);
  return null;
}
