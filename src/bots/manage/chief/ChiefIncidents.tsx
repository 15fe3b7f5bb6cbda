import type { CSSProperties } from 'react';
import type { Bot, Thread } from '../../../engine/records/types';
import { useStore } from '../../../shell/kit/useStore';
import { Screen } from '../../../shell/screens/Screen';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { incidentThreads } from '../../mainBot';
import './ChiefIncidents.css';

interface ChiefIncidentsProps {
  bot: Bot;
  place: 'sidebar' | 'home' | 'navigator';
  onOpened?: () => void;
}

/** The way to what the main bot has to tell of failures; nothing while all is well. */
export function ChiefIncidents({ bot, place, onOpened }: ChiefIncidentsProps) {
  const { engine, workspaceStore } = useWorkspace();
  const selectedThreadId = useStore(engine, (state) => state.selection?.threadId);
  const inbox = useStore(workspaceStore, (state) => state.inbox);
  const count = incidentThreads(bot).length;
  if (count === 0) return null;
  // The rows below must not move away from under the pointer when this one has loaded.
  return (
    <div className="chief60-place" style={{ '--rows': count } as CSSProperties}>
      <Screen
        name="ChiefIncidentsRow"
        as="background"
        props={{
          bot,
          inbox,
          selectedThreadId,
          variant: place,
          onOpen: ({ threadId }: Thread) => {
            engine.selectThread(bot.id, threadId);
            onOpened?.();
          },
        }}
      />
    </div>
  );
}
