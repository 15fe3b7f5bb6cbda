import { useEffect, useState } from 'react';
import type { OwnedEngineState } from './createEngineState';
import type { EngineState } from './types';

/**
 * Returns the engine state of the page, which lasts as long as the component. Only the root
 * component calls this.
 */
export function useEngineState(create: () => OwnedEngineState): EngineState {
  const [engine] = useState(create);
  useEffect(() => {
    engine.start();
    return engine.stop;
  }, [engine]);
  return engine;
}
