import type { CSSProperties } from 'react';
import type { Bot, Thread } from '../../../engine/records/types';
import { useStore } from '../../../shell/kit/useStore';
import { Screen } from '../../../shell/screens/Screen';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { incidentThreads } from '../../mainBot';
import './ChiefIncidents.css';

interface ChiefIncidentsProps {
  bot: Bot;
  placement: 'sidebar' | 'home' | 'navigator';
  onOpened?: () => void;
}

/**
 * Links to the threads in which the main bot reports failures. Renders nothing if there are none.
 */
export function ChiefIncidents({ bot, placement, onOpened }: ChiefIncidentsProps) {
  const { engine, workspaceStore } = useWorkspace();
  const selectedThreadId = useStore(engine, (state) => state.selection?.threadId);
  const inbox = useStore(workspaceStore, (state) => state.inbox);
  const count = incidentThreads(bot).length;
  if (count === 0) return null;
  // Reserves the height of the rows, so that the list below does not move when they load.
  return (
    <div className="chief60-place" style={{ '--rows': count } as CSSProperties}>
      <Screen
        name="ChiefIncidentsRow"
        as="background"
        props={{
          bot,
          inbox,
          selectedThreadId,
          variant: placement,
          onOpen: ({ threadId }: Thread) => {
            engine.selectThread(bot.id, threadId);
            onOpened?.();
          },
        }}
      />
    </div>
  );
}
