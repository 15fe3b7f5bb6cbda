import { useEffect, useState } from 'react';
import { waitForFirstScreen } from '../../engine/loading/firstScreen';

/**
 * A part of the composer that comes after the first screen; null until it is there. It is fetched
 * before anybody asks for it, because the connection may be gone by then; when that fails, each
 * opening tries again.
 */
export function useLatePart<Part>(load: () => Promise<Part>, isWanted: boolean): Part | null {
  const [part, setPart] = useState<Part | null>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each opening tries again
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
  }, [load, isWanted]);
  return part;
}
