import { useCallback, useEffect, useState } from 'react';
import { engineErrorText } from '../../engine/errorTexts';

interface Asked<Value> {
  question: string;
  round: number;
  answer: Value | null;
  error: string | null;
}

/**
 * What the engine answers to a question, or why it did not, and the way to ask again. The last
 * answer stays until the next one to the same question; one that comes too late is dropped.
 */
export function useAnswer<Value>(question: string, ask: () => Promise<Value>) {
  const [round, setRound] = useState(0);
  const [asked, setAsked] = useState<Asked<Value> | null>(null);
  const known = asked?.question === question ? asked : null;
  const last = known?.answer ?? null;

  // biome-ignore lint/correctness/useExhaustiveDependencies: only the question and a new round ask
  useEffect(() => {
    let isCurrent = true;
    const end = (answer: Value | null, error: string | null) => {
      if (isCurrent) setAsked({ question, round, answer, error });
    };
    ask().then(
      (answer) => end(answer, null),
      (failure) => end(last, engineErrorText(failure)),
    );
    return () => {
      isCurrent = false;
    };
  }, [question, round]);

  const isLoading = known?.round !== round;
  return {
    answer: last,
    error: isLoading ? null : (known?.error ?? null),
    isLoading,
    reload: useCallback(() => setRound((before) => before + 1), []),
  };
}
