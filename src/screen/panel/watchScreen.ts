import { isScreenMessageSeen } from '../../shell/engineState/screen/seenScreens';
import type { EngineState } from '../../shell/engineState/types';
import { findScreenStep, lastScreenMessage } from './screenMessages';

/**
 * True until the first check, which also reports earlier messages. This module loads after the
 * chat, so a bot may already be using a screen.
 */
let isFirstCheck = true;

/**
 * Calls `signal` when the bot of the open thread uses a screen: for each new screenshot and each
 * new screen step. Messages from before the thread was opened are ignored.
 */
export function watchScreen(
  engine: Pick<EngineState, 'get' | 'subscribe'>,
  signal: (messageId?: string) => void,
): () => void {
  let previous = { thread: '', id: '', isReady: false };
  let previousStep = '';

  function check(): void {
    const { selection, selectedMessages, selectedToolSteps } = engine.get();
    const thread = selection?.threadId ?? '';
    const id = lastScreenMessage(selectedMessages)?.id ?? '';
    const wasReady = previous.thread === thread && previous.isReady;
    const isNew = (wasReady || isFirstCheck) && id !== previous.id;
    isFirstCheck = false;
    previous = { thread, id, isReady: wasReady || selectedMessages.length > 0 };
    if (isNew && isScreenMessageSeen(id)) signal(id);

    const step = findScreenStep(selectedToolSteps)?.id ?? '';
    const isNewStep = step !== '' && step !== previousStep;
    previousStep = step;
    if (isNewStep) signal();
  }

  check();
  return engine.subscribe(check);
}
