import type { EngineState } from '../types';

const hoverDelayMs = 80;
let timer: ReturnType<typeof setTimeout> | undefined;

/**
 * Returns handlers that load a thread's messages while the pointer rests on its name, so that it
 * opens at once.
 */
export const preloadThread = (
  engine: Pick<EngineState, 'get' | 'loadThread'>,
  botId: string,
  threadId: string,
) => ({
  onPointerEnter(): void {
    clearTimeout(timer);
    if (engine.get().threadsSeq70[threadId]) return;
    timer = setTimeout(() => void engine.loadThread(botId, threadId), hoverDelayMs);
  },
  onPointerLeave: (): void => clearTimeout(timer),
});
