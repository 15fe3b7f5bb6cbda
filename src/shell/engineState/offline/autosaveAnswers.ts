import type { InnerContext } from '../context';
import { saveStoppedPartials } from '../live/saveStoppedAnswers';
import { saveReasoningStore } from '../live/updateReasoning';
import { watch } from '../watch';

const REASONING_SAVE_MS = 400;

export function autosaveStoppedAnswers({ core, environment }: InnerContext): () => void {
  const save = () => saveStoppedPartials(core.get().stoppedPartials, environment.tab);
  save();
  return watch(core, ['stoppedPartials'], save);
}

/** Saves when the reasoning pauses, and at the latest when the page closes. */
export function autosaveReasoning({ core, environment, deltaBuffer }: InnerContext): () => void {
  const save = () => {
    clearTimeout(timer);
    timer = undefined;
    saveReasoningStore(core.get().reasoningStore, environment.tab);
  };
  // The first save does not wait for a change. It removes the stored reasoning of a session that
  // ended before this function ran.
  let timer: ReturnType<typeof setTimeout> | undefined = setTimeout(save, REASONING_SAVE_MS);
  const saveNow = () => {
    deltaBuffer.flush();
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
