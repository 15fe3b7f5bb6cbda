import { useState } from 'react';
import { useAction } from '../../shell/kit/useAction';

/** One step at a time for the whole panel, and in words what came of the last one. */
export function usePanelAction() {
  const { running, run, error, setError } = useAction();
  const [done, setDone] = useState<string | null>(null);
  return {
    running,
    error,
    done,
    clear(): void {
      setError(null);
      setDone(null);
    },
    /** Work that resolves to false has failed where the user sees it already. */
    async run(name: string, success: string, work: () => Promise<unknown>): Promise<boolean> {
      setDone(null);
      let outcome: unknown;
      const hasWorked = await run(name, async () => {
        outcome = await work();
      });
      if (hasWorked && outcome !== false) setDone(success);
      return hasWorked;
    },
  };
}

export type PanelAction = ReturnType<typeof usePanelAction>;
