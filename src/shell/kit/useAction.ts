import { useRef, useState } from 'react';
import { engineErrorText } from '../../engine/errorTexts';

type GetErrorText = (failure: unknown, name: string) => string;

/**
 * Runs the actions of the user one at a time, and provides the error or success text of the last
 * one.
 */
export function useAction(getErrorText: GetErrorText = engineErrorText) {
  // A second click may arrive before the next render.
  const isRunning = useRef(false);
  const [running, setRunning] = useState<string | null>(null);
  const [error, setError] = useState<string | null>(null);
  const [done, setDone] = useState<string | null>(null);

  function clear(): void {
    setError(null);
    setDone(null);
  }

  /**
   * Resolves to false if `work` has failed. Otherwise `success` is shown, unless `work` resolves
   * to false because it has shown an error itself. If the text depends on the result of `work`,
   * `success` is a function.
   */
  async function run(
    name: string,
    work: () => Promise<unknown>,
    success: string | null | (() => string) = null,
  ): Promise<boolean> {
    if (isRunning.current) return false;
    isRunning.current = true;
    setRunning(name);
    clear();
    try {
      if ((await work()) !== false) setDone(typeof success === 'function' ? success() : success);
      return true;
    } catch (failure) {
      setError(getErrorText(failure, name));
      return false;
    } finally {
      isRunning.current = false;
      setRunning(null);
    }
  }
  return { running, run, error, setError, done, clear };
}

export type Action = ReturnType<typeof useAction>;
