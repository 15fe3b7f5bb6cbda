import { useEffect, useState } from 'react';
import { createEngineState } from './createEngineState';
import type { EngineEnvironment } from './environment';
import type { EngineState } from './types';

/** Creates the engine state of the page. Only the root component calls this. */
export function useEngineState(overrides?: Partial<EngineEnvironment>): EngineState {
  const [engine] = useState(() => createEngineState(overrides));
  useEffect(() => {
    engine.start();
    return engine.stop;
  }, [engine]);
  return engine;
}
