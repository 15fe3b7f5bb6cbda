import type { EngineState } from '../../../shell/engineState/types';
import { useStore } from '../../../shell/kit/useStore';

/** Returns the title of the selected thread, or the bot's name if the thread has no title. */
export const useThreadName = (engine: EngineState): string | undefined =>
  useStore(engine, (state) => state.selectedTask?.title || state.selectedBot?.name);
