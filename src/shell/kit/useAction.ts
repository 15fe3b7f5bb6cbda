import { useRef, useState } from 'react';
import { engineErrorText } from '../../engine/errorTexts';

/** What the user has started, one thing at a time, and why the last of it failed. */
export function useAction(explain: (failure: unknown) => string = engineErrorText) {
  // Two presses may come before the next drawing.
  const isRunning = useRef(false);
  const [running, setRunning] = useState<string | null>(null);
  const [error, setError] = useState<string | null>(null);

  /** Resolves to whether it worked. */
  async function run(name: string, work: () => Promise<unknown>): Promise<boolean> {
    if (isRunning.current) return false;
    isRunning.current = true;
    setRunning(name);
    setError(null);
    try {
      await work();
      return true;
    } catch (failure) {
      setError(explain(failure));
      return false;
    } finally {
      isRunning.current = false;
      setRunning(null);
    }
  }
  return { running, run, error, setError };
}
