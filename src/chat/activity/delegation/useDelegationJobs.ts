/*
 * Connects the selected thread in the store to the polling loop and returns the latest exchanges.
 * An effect loads the polling module on demand and starts it; each change of thread, start time,
 * activity or connection aborts the old loop and starts a new one. Results are stored with a key,
 * so those of another thread are not shown.
 */
import { useEffect, useState } from 'react';
import { readThreadJob } from '../../../engine/endpoints/threadJob';
import { loadWithRetry } from '../../../engine/loading/loadWithRetry';
import type { Message } from '../../../engine/records/types';
import type { EngineState } from '../../../shell/engineState/types';
import { useStore } from '../../../shell/kit/useStore';
import type { DelegationExchange } from './exchanges';

export type { DelegationExchange } from './exchanges';

/**
 * A shared constant keeps the returned reference stable between renders while there is nothing to
 * show.
 */
const noExchanges: DelegationExchange[] = [];

/** Time of the last message that the user wrote in this thread. */
export const lastUserMessageAt = (messages: Message[]): number | undefined =>
  messages.findLast(
    ({ id, role, roomRequest }) => role === 'user' && !id.startsWith('optimistic-') && !roomRequest,
  )?.at;

/** The work of other bots for the selected thread since the user's last message. */
export function useDelegationJobs(engine: EngineState): DelegationExchange[] {
  const threadId = useStore(engine, (state) => state.selection?.threadId);
  const since = useStore(engine, (state) => lastUserMessageAt(state.selectedMessages));
  const isConnected = useStore(engine, (state) => state.authPhase === 'connected');
  // The loop reads this value only at its start, so a change has to restart it. The key stays the
  // same, and the exchanges already shown remain.
  const isActive = useStore(
    engine,
    ({ busy, selectedBot, selectedTask }) =>
      busy || Boolean(selectedBot?.waitingForTeammates || selectedTask?.waitingForTeammates),
  );
  const key = `${threadId}:${since ?? ''}`;
  // The empty key never matches, because a real key contains a colon.
  const [latest, setLatest] = useState({ key: '', exchanges: noExchanges });

  useEffect(() => {
    if (!threadId || !isConnected) return;
    const abortController = new AbortController();
    const { signal } = abortController;
    // Returning null ends the retries when nobody waits for the module any more.
    const load = async () => (signal.aborted ? null : import('./followThreadJob'));
    void loadWithRetry(load).then((module) =>
      module?.followThreadJob({
        read: (asked) => readThreadJob(engine.api, threadId, since, asked, signal),
        onChange: (exchanges) => setLatest({ key, exchanges }),
        isActive,
        signal,
      }),
    );
    // One signal ends the import retries, the pauses and the polling.
    return () => abortController.abort();
  }, [engine, threadId, since, key, isActive, isConnected]);

  return latest.key === key ? latest.exchanges : noExchanges;
}
