import type { EngineState } from '../../shell/engineState/types';
import type { SplitTarget } from './targets';

/** What the parts of the second chat draw from. The object stays the same for one thread. */
export interface PaneParts {
  /** The engine state with the thread of the pane selected. */
  view: EngineState;
  target: SplitTarget;
}
