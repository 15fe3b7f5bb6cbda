import { useCallback, useEffect, useRef, useState } from 'react';

interface Loaded<Value> {
  /** Undefined while it loads for the first time. */
  value?: Value;
  hasFailed: boolean;
  reload: () => void;
}

/** Loads whenever `load` changes, and on demand; the latest question counts. */
export function useLoaded<Value>(load: () => Promise<Value>): Loaded<Value> {
  const [state, setState] = useState<{ value?: Value; hasFailed: boolean }>({ hasFailed: false });
  const latest = useRef(0);
  const reload = useCallback(() => {
    latest.current += 1;
    const own = latest.current;
    load().then(
      (value) => own === latest.current && setState({ value, hasFailed: false }),
      // What was loaded before is still worth more than nothing.
      () => own === latest.current && setState((before) => ({ ...before, hasFailed: true })),
    );
  }, [load]);
  useEffect(() => {
    reload();
    return () => {
      latest.current += 1;
    };
  }, [reload]);
  return { ...state, reload };
}
