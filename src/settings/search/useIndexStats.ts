import { useEffect, useState } from 'react';
import { tolvaSearchStats } from '../../engine/endpoints/search';
import type { SearchStats } from '../../engine/records/workspaceTypes';
import type { EngineState } from '../../shell/engineState/types';

/** What the engine's index holds; null while it is not known, "error" when it cannot be told. */
export function useIndexStats({ api }: EngineState): SearchStats | 'error' | null {
  const [stats, setStats] = useState<SearchStats | 'error' | null>(null);
  useEffect(() => {
    const call = new AbortController();
    tolvaSearchStats(api, call.signal).then(
      (answer) => !call.signal.aborted && setStats(answer),
      () => !call.signal.aborted && setStats('error'),
    );
    return () => call.abort();
  }, [api]);
  return stats;
}
