import { useEffect, useState } from 'react';
import { waitForFirstScreen } from '../../engine/loading/firstScreen';

/**
 * Loads a component after the first screen, and returns null until it is loaded. It loads before
 * it is needed, because the connection may be lost by then. After a failure, each change of
 * `isNeeded` tries again.
 */
export function useLazyComponent<Part>(load: () => Promise<Part>, isNeeded: boolean): Part | null {
  const [part, setPart] = useState<Part | null>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each change of `isNeeded` tries again
  useEffect(() => {
    let isCurrent = true;
    waitForFirstScreen()
      .then(load)
      .then(
        (loaded) => isCurrent && setPart(() => loaded),
        () => {},
      );
    return () => {
      isCurrent = false;
    };
  }, [load, isNeeded]);
  return part;
}
