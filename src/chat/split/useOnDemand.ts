import { useEffect, useState } from 'react';

/**
 * A module that is loaded when it is first wished for. When that fails the chat beside it stays
 * as it is, and the next wish tries again.
 */
export function useOnDemand<Module extends object>(
  load: () => Promise<Module>,
  wish: unknown,
  onFail: () => void,
): Module | null {
  const [module, setModule] = useState<Module | null>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a new wish loads
  useEffect(() => {
    if (module || !wish) return;
    let isCurrent = true;
    load().then(
      (loaded) => isCurrent && setModule(loaded),
      () => isCurrent && onFail(),
    );
    return () => {
      isCurrent = false;
    };
  }, [wish]);
  return module;
}
