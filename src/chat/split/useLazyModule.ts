import { useEffect, useState } from 'react';

/**
 * Loads a module when `trigger` is set for the first time. If that fails, the next change of
 * `trigger` tries again.
 */
export function useLazyModule<Module extends object>(
  load: () => Promise<Module>,
  trigger: unknown,
  onFail: () => void,
): Module | null {
  const [module, setModule] = useState<Module | null>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a new `trigger` starts the download
  useEffect(() => {
    if (module || !trigger) return;
    let isCurrent = true;
    load().then(
      (loaded) => isCurrent && setModule(loaded),
      () => isCurrent && onFail(),
    );
    return () => {
      isCurrent = false;
    };
  }, [trigger]);
  return module;
}
