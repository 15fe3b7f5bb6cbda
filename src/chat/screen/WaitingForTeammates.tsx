/*
 * Renders the delegation summary only while the view's exchange list and the result of
 * useTeammates are both empty; one entry in either makes it render nothing. Bots and the selection
 * come from the engine store, exchanges from the view store.
 */
import { Suspense } from 'react';
import { lazyNamed } from '../../shell/kit/lazyNamed';
import { useStore } from '../../shell/kit/useStore';
import { useChat } from '../ChatParts';
import { useTeammates } from './TeammatesWorking';

const AgentWorkSummary = lazyNamed(
  () => import('../activity/delegation/AgentWorkSummary'),
  'AgentWorkSummary',
);

/** Shows that the chat waits for other bots, unless their work is already visible. */
export function WaitingForTeammates() {
  const { engine, view } = useChat();
  const exchanges = useStore(view, (state) => state.exchanges);
  const bots = useStore(engine, (state) => state.bots);
  const selectedBot = useStore(engine, (state) => state.selectedBot);
  const selectedTask = useStore(engine, (state) => state.selectedTask);
  const teammates = useTeammates();
  // This return has to stay below the hooks, because React needs the same hooks in the same order
  // on each render.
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
