import type { EngineState } from '../../../shell/engineState/types';
import { useStore } from '../../../shell/kit/useStore';

/** The title of the open thread, else the name of its bot. */
export const useThreadName = (engine: EngineState): string | undefined =>
  useStore(engine, (state) => state.selectedTask?.title || state.selectedBot?.name);
