import type { EngineState } from '../types';

const restMs = 80;
let timer: ReturnType<typeof setTimeout> | undefined;

/** Asks for the messages of a thread while the pointer rests on its name, so that it opens at once. */
export const preloadThread = (
  engine: Pick<EngineState, 'get' | 'loadThread'>,
  botId: string,
  threadId: string,
) => ({
  onPointerEnter(): void {
    clearTimeout(timer);
    if (engine.get().threadsSeq70[threadId]) return;
    timer = setTimeout(() => void engine.loadThread(botId, threadId), restMs);
  },
  onPointerLeave: (): void => clearTimeout(timer),
});
