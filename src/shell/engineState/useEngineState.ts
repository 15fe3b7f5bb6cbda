import { useEffect, useState } from 'react';
import { createEngineState } from './createEngineState';
import type { EngineOutside } from './outside';
import type { EngineState } from './types';

/** The engine state of the page; the root asks for it once and hands it to every screen. */
export function useEngineState(replaced?: Partial<EngineOutside>): EngineState {
  const [engine] = useState(() => createEngineState(replaced));
  useEffect(() => {
    engine.start();
    return engine.stop;
  }, [engine]);
  return engine;
}
