import { inviteToWrite } from '../../composer';
import type { EngineState } from '../../shell/engineState/types';

/** Focuses the composer when a thread is opened on a device with a keyboard. */
export function focusComposerOnOpen(engine: Pick<EngineState, 'get' | 'subscribe'>): () => void {
  let openId: string | undefined;
  const handleChange = () => {
    const threadId = engine.get().selection?.threadId;
    if (threadId === openId) return;
    openId = threadId;
    if (threadId) inviteToWrite();
  };
  handleChange();
  return engine.subscribe(handleChange);
}
