import { useState } from 'react';
import { useAction } from './useAction';

/** One step at a time, with what came of the last one in words. */
export function useBusyAction() {
  const { running, run, error, setError } = useAction();
  const [done, setDone] = useState<string | null>(null);
  return {
    busy: running !== null,
    error,
    done,
    clear(): void {
      setError(null);
      setDone(null);
    },
    /** Resolves to whether it worked; then `success` is shown. */
    async run(work: () => Promise<unknown>, success: string): Promise<boolean> {
      setDone(null);
      const hasWorked = await run('step', work);
      if (hasWorked) setDone(success);
      return hasWorked;
    },
  };
}
