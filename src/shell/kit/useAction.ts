import { useRef, useState } from 'react';
import { engineErrorText } from '../../engine/errorTexts';

type Explain = (failure: unknown, name: string) => string;

/** What the user has started, one thing at a time, and in words what came of the last of it. */
export function useAction(explain: Explain = engineErrorText) {
  // Two presses may come before the next drawing.
  const isRunning = useRef(false);
  const [running, setRunning] = useState<string | null>(null);
  const [error, setError] = useState<string | null>(null);
  const [done, setDone] = useState<string | null>(null);

  function clear(): void {
    setError(null);
    setDone(null);
  }

  /**
   * Resolves to whether it worked; then `success` is shown. Work that resolves to false has failed
   * where the user sees it already.
   */
  async function run(
    name: string,
    work: () => Promise<unknown>,
    success: string | null = null,
  ): Promise<boolean> {
    if (isRunning.current) return false;
    isRunning.current = true;
    setRunning(name);
    clear();
    try {
      if ((await work()) !== false) setDone(success);
      return true;
    } catch (failure) {
      setError(explain(failure, name));
      return false;
    } finally {
      isRunning.current = false;
      setRunning(null);
    }
  }
  return { running, run, error, setError, done, clear };
}

export type Action = ReturnType<typeof useAction>;
