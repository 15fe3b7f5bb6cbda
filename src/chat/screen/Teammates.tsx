/*
 * Finds the other busy bots and hands them to a summary of the delegated work, which is loaded on
 * demand. Bots and selection come from the engine store, the exchanges from the view store.
 * Opening an entry goes straight to `engine.selectThread`.
 */
import { Suspense, useMemo } from 'react';
import type { Bot } from '../../engine/records/types';
import { lazyNamed } from '../../shell/kit/lazyNamed';
import { useStore } from '../../shell/kit/useStore';
import { useChat } from '../ChatParts';
import { busyTeammates } from './teammates';

const AgentWorkSummary = lazyNamed(
  () => import('../activity/delegation/AgentWorkSummary'),
  'AgentWorkSummary',
);

/**
 * The list is computed in `useMemo` and not in a selector, so the array stays the same object
 * until the bots or the selected id change. The id is undefined while no bot is selected.
 */
export function useTeammates(): Bot[] {
  const { engine } = useChat();
  const bots = useStore(engine, (state) => state.bots);
  const selectedId = useStore(engine, (state) => state.selectedBot?.id);
  return useMemo(() => busyTeammates(bots, selectedId), [bots, selectedId]);
}

/** Says that the chat waits for others, as long as their work does not show above the text field. */
export function Teammates() {
  const { engine, view } = useChat();
  const exchanges = useStore(view, (state) => state.exchanges);
  const bots = useStore(engine, (state) => state.bots);
  const selectedBot = useStore(engine, (state) => state.selectedBot);
  const selectedTask = useStore(engine, (state) => state.selectedTask);
  const teammates = useTeammates();
  if (exchanges.length > 0 || teammates.length > 0) return null;
  return (
    <Suspense fallback={null}>
      <AgentWorkSummary
        exchanges={exchanges}
        bots={bots}
        selectedBot={selectedBot}
        selectedTask={selectedTask}
        teammates={teammates}
        onOpen={engine.selectThread}
      />
    </Suspense>
  );
}
