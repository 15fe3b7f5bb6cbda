import { useCallback, useEffect, useRef, useState } from 'react';

/** Holds a value that is cleared some time after it was last set. */
export function useTransientValue<Value>(
  durationMs: number,
): [value: Value | null, show: (value: Value) => void] {
  const [value, setValue] = useState<Value | null>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);
  const show = useCallback(
    (next: Value) => {
      setValue(next);
      clearTimeout(timer.current);
      timer.current = setTimeout(() => setValue(null), durationMs);
    },
    [durationMs],
  );
  return [value, show];
}
