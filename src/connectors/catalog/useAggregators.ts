import { useEffect, useState } from 'react';
import { loadAggregatorCatalog, onAggregatorChange } from './aggregators';
import { loadAggregatorHealth, onHealthChange } from './health';

/** Counts the changes of a source. The count also grows when its first load has ended. */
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
