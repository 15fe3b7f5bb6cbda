import { useEffect, useState } from 'react';
import { loadAggregatorCatalog, onAggregatorChange } from './aggregators';
import { loadAggregatorHealth, onHealthChange } from './health';

/**
 * Makes a component render again when a published file has loaded or its data changes. Returns
 * the number of changes.
 */
function useChangeCount(
  subscribe: (listener: () => void) => () => void,
  load: () => Promise<unknown>,
): number {
  const [changes, setChanges] = useState(0);
  useEffect(() => {
    let isMounted = true;
    const increment = () => {
      if (isMounted) setChanges((previous) => previous + 1);
    };
    const unsubscribe = subscribe(increment);
    void load().then(increment);
    return () => {
      isMounted = false;
      unsubscribe();
    };
  }, [subscribe, load]);
  return changes;
}

const loadCatalog = () => loadAggregatorCatalog();
const loadHealth = () => loadAggregatorHealth();

/** Makes a component render again when `connectorCatalog` changes. */
export const useAggregatorCatalog = (): number => useChangeCount(onAggregatorChange, loadCatalog);

/** Makes a component render again when the result of `isProviderDegraded` may change. */
export const useAggregatorHealth = (): number => useChangeCount(onHealthChange, loadHealth);
