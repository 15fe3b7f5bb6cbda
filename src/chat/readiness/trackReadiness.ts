/*
 * Joins the model tracker and the starter tracker into one object. Both work on the same store,
 * and the model tracker starts first, so its values are already there when the other begins.
 */
import type { Store } from '../../engine/store';
import type { EngineState } from '../../shell/engineState/types';
import { type ModelTracker, trackModels } from './trackModels';
import { type StarterTracker, trackStarter } from './trackStarter';
import type { ReadinessValues } from './types';

export type ReadinessTracker = ModelTracker & Pick<StarterTracker, 'signedInToStarter'>;

/** Keeps the state of the models and of the free messages up to date. */
export function trackReadiness(
  engine: EngineState,
  state: Store<ReadinessValues>,
): ReadinessTracker {
  const models = trackModels(engine, state);
  const starter = trackStarter(engine, state);
  return {
    ...models,
    signedInToStarter: starter.signedInToStarter,
    // Overrides the stop that comes from the spread, which would end only the model tracker.
    stop() {
      models.stop();
      starter.stop();
    },
  };
}
