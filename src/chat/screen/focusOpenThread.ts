import { focusComposer } from '../../composer';
import { mediaMatches } from '../../shell/device/probe';
import type { EngineState } from '../../shell/engineState/types';

/** With a keyboard at hand, whoever opens a thread can write at once, behind what stands there. */
export function focusOpenThread(engine: Pick<EngineState, 'get' | 'subscribe'>): () => void {
  if (mediaMatches('(pointer: coarse)')) return () => {};
  let openId: string | undefined;
  const follow = () => {
    const threadId = engine.get().selection?.threadId;
    if (threadId === openId) return;
    openId = threadId;
    if (threadId) focusComposer();
  };
  follow();
  return engine.subscribe(follow);
}
