import { useEffect, useState } from 'react';
import {
  getLoadedStarterCatalog,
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
  /** False if the engine grants no free messages. Nothing about them is shown then. */
  isOffered: boolean;
}

/** Loads the catalog and the status of the free allowance when a component mounts. */
export function useStarterAccess(): StarterAccess {
  const [loaded, setLoaded] = useState<Awaited<ReturnType<typeof loadStarter>> | null>(null);
  useEffect(() => {
    let isCurrent = true;
    void loadStarter().then((starter) => isCurrent && setLoaded(starter));
    return () => {
      isCurrent = false;
    };
  }, []);
  const catalog = loaded?.catalog ?? getLoadedStarterCatalog();
  const status = loaded?.status ?? null;
  const starterInstanceId = status?.available ? status.instanceId : STARTER_INSTANCE_ID;
  return {
    catalog: catalog ?? STARTER_FALLBACK_CATALOG,
    status,
    loading: loaded === null,
    starterInstanceId,
    isOffered: catalog !== null && !catalog.isRefused,
  };
}
