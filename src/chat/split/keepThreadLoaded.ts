import type { EngineState, Selection } from '../../shell/engineState/types';

/**
 * Keeps a thread complete that is not the selected one. Loads it now and again whenever messages
 * may be missing: after a turn, after an interrupted event stream, and after the engine state has
 * dropped it. `view` is the engine state with this thread selected. Returns a function that stops
 * this.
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
