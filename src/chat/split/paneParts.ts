import type { EngineState } from '../../shell/engineState/types';
import type { SplitTarget } from './splitTargets';

/**
 * What the components of the second chat have in common. The object stays the same for one
 * thread.
 */
export interface PaneParts {
  /** The engine state with the pane's thread selected. */
  view: EngineState;
  target: SplitTarget;
}
