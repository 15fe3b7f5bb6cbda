/*
 * Connects the `ChiefIncidentsRow` screen to two stores: the engine supplies the selected thread,
 * and the workspace store supplies the inbox.
 */
import type { Bot } from '../../../engine/records/types';
import { useStore } from '../../kit/useStore';
import { Screen } from '../../screens/Screen';
import { useWorkspace } from '../../screens/useWorkspace';

interface ChiefIncidentsProps {
  bot: Bot;
  place: 'sidebar' | 'home' | 'navigator';
  onOpened?: () => void;
}

/** The threads in which the main bot tells of failures. */
export function ChiefIncidents({ bot, place, onOpened }: ChiefIncidentsProps) {
  const { engine, workspaceStore } = useWorkspace();
  // Undefined while no thread is selected.
  const selectedThreadId = useStore(engine, (state) => state.selection?.threadId);
  const inbox = useStore(workspaceStore, (state) => state.inbox);
  return (
    <Screen
      name="ChiefIncidentsRow"
      as="background"
      props={{
        bot,
        inbox,
        selectedThreadId,
        variant: place,
        // The screen names only the thread; the bot is added here. `onOpened` runs after the call
        // that selects the thread.
        onOpen: ({ threadId }: { threadId: string }) => {
          engine.selectThread(bot.id, threadId);
          onOpened?.();
        },
      }}
    />
  );
}
