import type { EngineState, Selection } from '../../shell/engineState/types';

/**
 * The engine state keeps only the selected thread complete. This loads another one, and again
 * whenever it may lack something: after a turn, after a cut stream, after its memory was freed.
 * `view` is the engine state with that thread selected. Returns the end of it.
 */
export function keepLoaded(view: EngineState, { botId, threadId }: Selection): () => void {
  const look = () => {
    const { livePhase, busy, selectedLoading } = view.get();
    return { isLive: livePhase === 'open', isBusy: busy, isMissing: selectedLoading };
  };
  const load = () => void view.loadThread(botId, threadId);
  let last = look();
  load();
  return view.subscribe(() => {
    const before = last;
    last = look();
    const isBack = last.isLive && !before.isLive;
    const hasEnded = before.isBusy && !last.isBusy;
    if (isBack || hasEnded || (last.isMissing && !before.isMissing)) load();
  });
}
