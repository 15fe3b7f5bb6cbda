import { createDerive } from '../../shell/engineState/derivedState';
import type { EngineState, EngineValues, Selection } from '../../shell/engineState/types';

/**
 * The engine state as it would be with another thread selected, for components that read the
 * selected one. Its verbs act as ever: give them the thread.
 */
export function engineAt(engine: EngineState, selection: Selection): EngineState {
  const derive = createDerive();
  let last: { of: EngineValues; values: EngineValues } | undefined;
  return {
    ...engine,
    get() {
      const state = engine.get();
      if (last?.of !== state) {
        // A message that is being sent belongs to the chat that is really selected.
        const core = { ...state, selection, sending: false };
        last = { of: state, values: { ...core, ...derive(core) } };
      }
      return last.values;
    },
  };
}
