/*
 * Runs the follower of the models and that of the free messages on one engine and one store, and
 * offers their methods as one object.
 */
import type { Store } from '../../engine/store';
import type { EngineState } from '../../shell/engineState/types';
import { followModels, type ModelFollower } from './followModels';
import { followStarter, type StarterFollower } from './followStarter';
import type { ReadinessValues } from './types';

export type ReadinessFollower = ModelFollower & Pick<StarterFollower, 'signedInToStarter'>;

/** Keeps true what the chat knows of its models and of the free messages. */
export function followReadiness(
  engine: EngineState,
  state: Store<ReadinessValues>,
): ReadinessFollower {
  const models = followModels(engine, state);
  const starter = followStarter(engine, state);
  return {
    ...models,
    signedInToStarter: starter.signedInToStarter,
    // Replaces the stop spread from the models, which would leave the starter's timer and
    // subscriptions running.
    stop() {
      models.stop();
      starter.stop();
    },
  };
}
