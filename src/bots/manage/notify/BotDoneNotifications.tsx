import { useEffect, useState } from 'react';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { notifyFinished } from './notifyFinished';
import { watchFinished } from './watchFinished';

/** Tells by the system's own notices when a bot has finished behind the user's back. */
export function BotDoneNotifications(): null {
  const { engine } = useWorkspace();
  const bots = useStore(engine, (state) => state.bots);
  const [findFinished] = useState(watchFinished);
  useEffect(() => {
    for (const finished of findFinished(bots)) notifyFinished(finished, engine.selectThread);
  }, [bots, engine, findFinished]);
  return null;
}
