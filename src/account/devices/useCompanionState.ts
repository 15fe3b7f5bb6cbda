import { useEffect, useEffectEvent, useRef } from 'react';
import type { Action } from '../../shell/kit/useAction';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import type { CompanionBridge, CompanionState } from './companion';

const POLL_INTERVAL_MS = 5000;

const alwaysDone = (_: CompanionState) => true;

/** The remote access state, which other parts of the page use as well. Null until it has loaded. */
export interface RemoteAccessState {
  state: CompanionState | null;
  setState: (state: CompanionState) => void;
}

type Operation = () => CompanionState | Promise<CompanionState> | undefined;

/** Loads the remote access state and updates it while the page is visible. */
export function useCompanionState(
  bridge: CompanionBridge,
  { state, setState }: RemoteAccessState,
  { running, run, setError }: Action,
  notify: (text: string) => void,
) {
  const isMounted = useRef(true);

  const act = (name: string, operation: Operation, success?: string, isDone = alwaysDone) =>
    run(name, async () => {
      const next = await operation();
      if (!isMounted.current || !next) return;
      setState(next);
      if (next.error) setError(next.error);
      else if (success && isDone(next)) notify(success);
    });
  const load = () => act('load', () => bridge.state());

  const devices = useStore(useWorkspace().engine, (engine) => engine.devices);
  const poll = useEffectEvent(async () => {
    if (running || document.hidden) return;
    if (!state) return load();
    const next = await bridge.state();
    if (isMounted.current) setState(next);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: loads again when the list of devices changes
  useEffect(() => void poll().catch(() => {}), [devices]);
  useEffect(() => {
    isMounted.current = true;
    // Phones connect and disconnect while the panel is open.
    const timer = setInterval(() => poll().catch(() => {}), POLL_INTERVAL_MS);
    return () => {
      isMounted.current = false;
      clearInterval(timer);
    };
  }, []);
  return { act, load };
}
