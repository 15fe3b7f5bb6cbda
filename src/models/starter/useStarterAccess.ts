import { useEffect, useState } from 'react';
import {
  knownStarterCatalog,
  STARTER_FALLBACK_CATALOG,
  STARTER_INSTANCE_ID,
  type StarterCatalog,
} from './catalog';
import { loadStarter, type StarterStatus } from './status';

export interface StarterAccess {
  catalog: StarterCatalog;
  status: StarterStatus | null;
  loading: boolean;
  starterInstanceId: string;
  /** An engine that grants no free messages has nothing to show for them. */
  isOffered: boolean;
}

/** The catalogue of the allowance and what is left of it, read once for each place that shows them. */
export function useStarterAccess(): StarterAccess {
  const [loaded, setLoaded] = useState<Awaited<ReturnType<typeof loadStarter>> | null>(null);
  useEffect(() => {
    let isCurrent = true;
    void loadStarter().then((starter) => isCurrent && setLoaded(starter));
    return () => {
      isCurrent = false;
    };
  }, []);
  const known = loaded?.catalog ?? knownStarterCatalog();
  const status = loaded?.status ?? null;
  const starterInstanceId = status?.available ? status.instanceId : STARTER_INSTANCE_ID;
  return {
    catalog: known ?? STARTER_FALLBACK_CATALOG,
    status,
    loading: loaded === null,
    starterInstanceId,
    isOffered: known !== null && !known.isRefused,
  };
}
