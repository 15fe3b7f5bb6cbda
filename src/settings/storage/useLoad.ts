/*
 * Loads a value on mount and again on request, and keeps the value, the error and the loading flag
 * in one state so that they change together.
 */
import { useCallback, useEffect, useState } from 'react';
import { storageErrorText } from './storageTexts';

interface LoadState<Value> {
  value: Value | null;
  error: string | null;
  isLoading: boolean;
}

/**
 * Loads a value. After an error the old value is removed, because users decide by these numbers
 * what to delete.
 */
export function useLoad<Value>(fetchValue: (signal?: AbortSignal) => Promise<Value>) {
  const [loaded, setLoaded] = useState<LoadState<Value>>({
    value: null,
    error: null,
    isLoading: true,
  });
  // The effect loads again whenever fetchValue changes, so callers have to pass a function that
  // stays the same between renders.
  const load = useCallback(
    async (signal?: AbortSignal) => {
      // The old value stays available during a reload and is replaced only once the result is
      // there.
      setLoaded((before) => ({ ...before, isLoading: true }));
      const next = await fetchValue(signal).then(
        (value) => ({ value, error: null }),
        (failure) => ({ value: null, error: storageErrorText(failure) }),
      );
      if (!signal?.aborted) setLoaded({ ...next, isLoading: false });
    },
    [fetchValue],
  );
  useEffect(() => {
    const unmountController = new AbortController();
    void load(unmountController.signal);
    return () => unmountController.abort();
  }, [load]);
  return { ...loaded, reload: useCallback(() => load(), [load]) };
}
