import { Suspense } from 'react';
import type { Bot } from '../../../engine/records/types';
import type { InboxItem } from '../../../engine/records/workspaceTypes';
import type { EngineState } from '../../engineState/types';
import { useStore } from '../../kit/useStore';
import { slots } from './slots';

interface ChiefIncidentsProps {
  engine: EngineState;
  bot: Bot;
  inbox: InboxItem[];
  place: 'sidebar' | 'home';
  onOpened?: () => void;
}

/** The threads in which the main bot tells of failures. */
export function ChiefIncidents({ engine, bot, inbox, place, onOpened }: ChiefIncidentsProps) {
  const selectedThreadId = useStore(engine, (state) => state.selection?.threadId);
  if (!slots.ChiefIncidentsRow) return null;
  return (
    <Suspense fallback={null}>
      <slots.ChiefIncidentsRow
        bot={bot}
        inbox={inbox}
        selectedThreadId={selectedThreadId}
        variant={place}
        onOpen={(thread) => {
          engine.selectThread(bot.id, thread.threadId);
          onOpened?.();
        }}
      />
    </Suspense>
  );
}
