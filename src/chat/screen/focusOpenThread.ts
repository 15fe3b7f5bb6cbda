import { inviteToWrite } from '../../composer';
import type { EngineState } from '../../shell/engineState/types';

/** With a keyboard at hand, whoever opens a thread can write at once, behind what stands there. */
export function focusOpenThread(engine: Pick<EngineState, 'get' | 'subscribe'>): () => void {
  let openId: string | undefined;
  const follow = () => {
    const threadId = engine.get().selection?.threadId;
    if (threadId === openId) return;
    openId = threadId;
    if (threadId) inviteToWrite();
  };
  follow();
  return engine.subscribe(follow);
}
