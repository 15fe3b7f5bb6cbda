import { useEffect, useState } from 'react';
import type { EngineState } from '../../shell/engineState/types';
import { useStore } from '../../shell/kit/useStore';

/**
 * Turns true shortly after the conversation has loaded, when the browser has time for less
 * important parts.
 */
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
