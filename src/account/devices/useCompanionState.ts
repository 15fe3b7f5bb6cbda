import { useEffect, useEffectEvent, useRef } from 'react';
import type { Action } from '../../shell/kit/useAction';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import type { CompanionBridge, CompanionState } from './companion';

const LOOK_EVERY_MS = 5000;

const isAlways = (_: CompanionState) => true;

/** What is known of it, which others on the page need too. Null until it is known. */
export interface Reach {
  state: CompanionState | null;
  setState: (state: CompanionState) => void;
}

type Operation = () => CompanionState | Promise<CompanionState> | undefined;

/** How this computer is reached, looked at anew while somebody sees it. */
export function useCompanionState(
  bridge: CompanionBridge,
  { state, setState }: Reach,
  { running, run, setError }: Action,
  notify: (text: string) => void,
) {
  const isOpen = useRef(true);

  const act = (name: string, operation: Operation, success?: string, isDone = isAlways) =>
    run(name, async () => {
      const next = await operation();
      if (!isOpen.current || !next) return;
      setState(next);
      if (next.error) setError(next.error);
      else if (success && isDone(next)) notify(success);
    });
  const load = () => act('load', () => bridge.state());

  const devices = useStore(useWorkspace().engine, (engine) => engine.devices);
  const look = useEffectEvent(async () => {
    if (running || document.hidden) return;
    if (!state) return load();
    const next = await bridge.state();
    if (isOpen.current) setState(next);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: each change of the devices asks anew
  useEffect(() => void look().catch(() => {}), [devices]);
  useEffect(() => {
    isOpen.current = true;
    // Phones come and go while the panel is open.
    const timer = setInterval(() => look().catch(() => {}), LOOK_EVERY_MS);
    return () => {
      isOpen.current = false;
      clearInterval(timer);
    };
  }, []);
  return { act, load };
}
