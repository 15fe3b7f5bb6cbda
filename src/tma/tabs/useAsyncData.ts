import { useCallback, useEffect, useRef, useState } from 'react';

interface AsyncData<Value> {
  /** Undefined until the first load has finished. */
  value?: Value;
  hasFailed: boolean;
  reload: () => void;
}

/** Loads data when `load` changes and on demand. Only the result of the latest request counts. */
export function useAsyncData<Value>(load: () => Promise<Value>): AsyncData<Value> {
  const [state, setState] = useState<{ value?: Value; hasFailed: boolean }>({ hasFailed: false });
  const latestRequest = useRef(0);
  const reload = useCallback(() => {
    latestRequest.current += 1;
    const request = latestRequest.current;
    load().then(
      (value) => request === latestRequest.current && setState({ value, hasFailed: false }),
      // Keeps the data of the last successful load.
      () =>
        request === latestRequest.current && setState((before) => ({ ...before, hasFailed: true })),
    );
  }, [load]);
  useEffect(() => {
    reload();
    return () => {
      latestRequest.current += 1;
    };
  }, [reload]);
  return { ...state, reload };
}
