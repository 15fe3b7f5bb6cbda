import type { InnerContext } from '../context';
import { saveReasoningStore } from '../live/growReasoning';
import { savePartials } from '../live/keepStopped';
import { watch } from '../watch';

const REASONING_SAVE_MS = 400;

export function keepStoppedAnswers({ core, outside }: InnerContext): () => void {
  const save = () => savePartials(core.get().stoppedPartials, outside.tab);
  save();
  return watch(core, ['stoppedPartials'], save);
}

/** Writes once the bot pauses in its thoughts, and at the latest when the page goes. */
export function keepReasoning({ core, outside, pieces }: InnerContext): () => void {
  const save = () => {
    clearTimeout(timer);
    timer = undefined;
    saveReasoningStore(core.get().reasoningStore, outside.tab);
  };
  // A session that ended before this began has left nothing to keep.
  let timer: ReturnType<typeof setTimeout> | undefined = setTimeout(save, REASONING_SAVE_MS);
  const saveNow = () => {
    pieces.flush();
    if (timer !== undefined) save();
  };
  const onVisibility = () => {
    if (document.visibilityState === 'hidden') saveNow();
  };
  const end = watch(core, ['reasoningStore'], () => {
    clearTimeout(timer);
    timer = setTimeout(save, REASONING_SAVE_MS);
  });
  window.addEventListener('pagehide', saveNow);
  document.addEventListener('visibilitychange', onVisibility);
  return () => {
    end();
    saveNow();
    window.removeEventListener('pagehide', saveNow);
    document.removeEventListener('visibilitychange', onVisibility);
  };
}
