import { useState } from 'react';
import { useAction } from '../../../shell/kit/useAction';

/** Runs one action at a time and holds its notice or error. */
export function useLocalAction() {
  const { running, run, error, setError } = useAction();
  const [notice, setNotice] = useState<string | null>(null);
  return {
    running,
    error,
    notice,
    clear(): void {
      setError(null);
      setNotice(null);
    },
    /** Runs a task that resolves to a notice. Resolves to false if the task fails. */
    runWithNotice(name: string, task: () => Promise<string>): Promise<boolean> {
      setNotice(null);
      return run(name, async () => setNotice(await task()));
    },
  };
}

export type LocalAction = ReturnType<typeof useLocalAction>;
