import { useCallback, useEffect, useState } from 'react';
import { storageErrorText } from './storageTexts';

interface Loaded<Value> {
  value: Value | null;
  error: string | null;
  isLoading: boolean;
}

/** Numbers by which people delete: after a failure the old ones do not stand there as if they held. */
export function useLoad<Value>(ask: (signal?: AbortSignal) => Promise<Value>) {
  const [loaded, setLoaded] = useState<Loaded<Value>>({
    value: null,
    error: null,
    isLoading: true,
  });
  const load = useCallback(
    async (signal?: AbortSignal) => {
      setLoaded((before) => ({ ...before, isLoading: true }));
      const next = await ask(signal).then(
        (value) => ({ value, error: null }),
        (failure) => ({ value: null, error: storageErrorText(failure) }),
      );
      if (!signal?.aborted) setLoaded({ ...next, isLoading: false });
    },
    [ask],
  );
  useEffect(() => {
    const leaving = new AbortController();
    void load(leaving.signal);
    return () => leaving.abort();
  }, [load]);
  return { ...loaded, reload: useCallback(() => load(), [load]) };
}
