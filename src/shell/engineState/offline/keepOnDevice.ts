import type { InnerContext } from '../context';
import { saveReasoningStore } from '../live/reasoning';
import { savePartials } from '../live/stopped';
import { saveOpenThread } from '../threads/openThread';
import { watch } from '../watch';

const REASONING_SAVE_MS = 400;

export function keepOpenThread({ core, outside }: InnerContext): () => void {
  return watch(core, ['selection'], ({ selection }) => {
    if (selection) saveOpenThread(selection, outside.tab);
  });
}

export function keepStoppedAnswers({ core, outside }: InnerContext): () => void {
  return watch(core, ['stoppedPartials'], ({ stoppedPartials }) =>
    savePartials(stoppedPartials, outside.tab),
  );
}

/** Writes once the bot pauses in its thoughts, and at the latest when the page goes. */
export function keepReasoning({ core, outside, pieces }: InnerContext): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const save = () => {
    clearTimeout(timer);
    timer = undefined;
    saveReasoningStore(core.get().reasoningStore, outside.tab);
  };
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
