import { useEffect, useState } from 'react';
import { readThreadJob } from '../../../engine/endpoints/threadJob';
import type { Message } from '../../../engine/records/types';
import type { EngineState } from '../../../shell/engineState/types';
import { useStore } from '../../../shell/kit/useStore';
import type { DelegationExchange } from './exchanges';

export type { DelegationExchange } from './exchanges';

const none: DelegationExchange[] = [];

/** When the user last asked for something. */
export const lastUserMessageAt = (messages: Message[]): number | undefined =>
  messages.findLast(
    ({ id, role, roomRequest }) => role === 'user' && !id.startsWith('optimistic-') && !roomRequest,
  )?.at;

/** What other bots do for the selected thread since the user's last message. */
export function useDelegationJobs(engine: EngineState): DelegationExchange[] {
  const threadId = useStore(engine, (state) => state.selection?.threadId);
  const since = useStore(engine, (state) => lastUserMessageAt(state.selectedMessages));
  const isConnected = useStore(engine, (state) => state.authPhase === 'connected');
  const isActive = useStore(
    engine,
    ({ busy, selectedBot, selectedTask }) =>
      busy || Boolean(selectedBot?.waitingForTeammates || selectedTask?.waitingForTeammates),
  );
  const key = `${threadId}:${since ?? ''}`;
  const [known, setKnown] = useState({ key: '', exchanges: none });

  useEffect(() => {
    if (!threadId || !isConnected) return;
    const stopper = new AbortController();
    import('./followThreadJob').then(
      ({ followThreadJob }) =>
        followThreadJob({
          read: (asked, signal) => readThreadJob(engine.api, threadId, since, asked, signal),
          onChange: (exchanges) => setKnown({ key, exchanges }),
          isActive,
          signal: stopper.signal,
        }),
      // Without a connection there is nothing to follow; the next one starts this again.
      () => {},
    );
    return () => stopper.abort();
  }, [engine, threadId, since, key, isActive, isConnected]);

  return known.key === key ? known.exchanges : none;
}
