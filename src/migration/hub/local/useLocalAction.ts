import { useState } from 'react';
import { useAction } from '../../../shell/kit/useAction';

/** One change at a time; each begins by forgetting what the last one has said. */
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
    /** The work gives what is said after it. Resolves to whether it worked. */
    act(name: string, work: () => Promise<string>): Promise<boolean> {
      setNotice(null);
      return run(name, async () => setNotice(await work()));
    },
  };
}

export type LocalAction = ReturnType<typeof useLocalAction>;
