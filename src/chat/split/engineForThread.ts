import { createDerive } from '../../shell/engineState/derivedState';
import type { EngineState, EngineValues, Selection } from '../../shell/engineState/types';

/**
 * Returns the engine state with another thread selected, for components that read the selected
 * thread. The actions do not change, so pass them the thread explicitly.
 */
export function engineForThread(engine: EngineState, selection: Selection): EngineState {
  const derive = createDerive();
  let cached: { source: EngineValues; values: EngineValues } | undefined;
  return {
    ...engine,
    get() {
      const state = engine.get();
      if (cached?.source !== state) {
        // The `sending` flag belongs to the thread that is really selected.
        const core = { ...state, selection, sending: false };
        cached = { source: state, values: { ...core, ...derive(core) } };
      }
      return cached.values;
    },
  };
}
