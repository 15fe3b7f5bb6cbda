import type { EngineState, Selection } from '../../shell/engineState/types';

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
