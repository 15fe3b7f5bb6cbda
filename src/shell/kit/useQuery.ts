import { useCallback, useEffect, useState } from 'react';
import { engineErrorText } from '../../engine/errorTexts';

interface QueryState<Value> {
  queryKey: string;
  attempt: number;
  answer: Value | null;
  error: string | null;
}

/**
 * Loads data from the engine and provides the answer, the error and a way to reload. The last
 * answer stays until the next one for the same key arrives. Late responses are ignored.
 */
export function useQuery<Value>(queryKey: string, load: () => Promise<Value>) {
  const [attempt, setAttempt] = useState(0);
  const [queryState, setQueryState] = useState<QueryState<Value> | null>(null);
  const known = queryState?.queryKey === queryKey ? queryState : null;
  const last = known?.answer ?? null;

  // biome-ignore lint/correctness/useExhaustiveDependencies: loads only for another key or another attempt
  useEffect(() => {
    let isCurrent = true;
    const finish = (answer: Value | null, error: string | null) => {
      if (isCurrent) setQueryState({ queryKey, attempt, answer, error });
    };
    load().then(
      (answer) => finish(answer, null),
      (failure) => finish(last, engineErrorText(failure)),
    );
    return () => {
      isCurrent = false;
    };
  }, [queryKey, attempt]);

  const isLoading = known?.attempt !== attempt;
  return {
    answer: last,
    error: isLoading ? null : (known?.error ?? null),
    isLoading,
    reload: useCallback(() => setAttempt((before) => before + 1), []),
  };
}
