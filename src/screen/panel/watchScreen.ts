import { isScreenMessageSeen } from '../../shell/engineState/screen/seenScreens';
import type { EngineState } from '../../shell/engineState/types';
import { lastScreenMessage, stepOnScreen } from './screenMessages';

/** Nobody has watched yet: this loads after the chat, in which a bot may already work. */
let isFirstLook = true;

/**
 * Tells when something worth watching happens on the screen of the open thread's bot: a new picture
 * of it, or a step that uses it. What was there before the thread was opened counts as seen.
 */
export function watchScreen(
  engine: Pick<EngineState, 'get' | 'subscribe'>,
  signal: (messageId?: string) => void,
): () => void {
  let known = { thread: '', id: '', isReady: false };
  let knownStep = '';

  function look(): void {
    const { selection, selectedMessages, selectedToolSteps } = engine.get();
    const thread = selection?.threadId ?? '';
    const id = lastScreenMessage(selectedMessages)?.id ?? '';
    const wasReady = known.thread === thread && known.isReady;
    const isNew = (wasReady || isFirstLook) && id !== known.id;
    isFirstLook = false;
    known = { thread, id, isReady: wasReady || selectedMessages.length > 0 };
    if (isNew && isScreenMessageSeen(id)) signal(id);

    const step = stepOnScreen(selectedToolSteps)?.id ?? '';
    const isNewStep = step !== '' && step !== knownStep;
    knownStep = step;
    if (isNewStep) signal();
  }

  look();
  return engine.subscribe(look);
}
