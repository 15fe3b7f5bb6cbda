import { useEffect, useState } from 'react';
import type { EngineState } from '../../shell/engineState/types';
import { useStore } from '../../shell/kit/useStore';

/** True once the conversation can be read and the browser has time for what it does not need. */
export function useIsSettled(engine: EngineState): boolean {
  const isLoading = useStore(engine, (state) => state.loading);
  const [isSettled, setIsSettled] = useState(false);
  useEffect(() => {
    if (isLoading || isSettled) return;
    const timer = setTimeout(() => setIsSettled(true), 300);
    return () => clearTimeout(timer);
  }, [isLoading, isSettled]);
  return isSettled;
}
