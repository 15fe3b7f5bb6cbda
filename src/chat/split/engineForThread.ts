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

/**
 * Keeps the messages of a thread complete although it is not the selected one. Loads the thread
 * now, and again whenever messages may be missing: after a turn, after an interruption of the
 * event stream, and after the engine state has dropped the thread. `view` is the engine state
 * with this thread selected. Returns a function that stops the updates.
 */
export function keepThreadLoaded(view: EngineState, { botId, threadId }: Selection): () => void {
  const readStatus = () => {
    const { livePhase, busy, selectedLoading } = view.get();
    return { isLive: livePhase === 'open', isBusy: busy, isMissing: selectedLoading };
  };
  const load = () => void view.loadThread(botId, threadId);
  let last = readStatus();
  load();
  return view.subscribe(() => {
    const before = last;
    last = readStatus();
    const isBack = last.isLive && !before.isLive;
    const hasEnded = before.isBusy && !last.isBusy;
    if (isBack || hasEnded || (last.isMissing && !before.isMissing)) load();
  });
}
