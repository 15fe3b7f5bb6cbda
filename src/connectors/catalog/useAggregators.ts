import { useEffect, useState } from 'react';
import { loadAggregatorCatalog, onAggregatorChange } from './aggregators';
import { loadAggregatorHealth, onHealthChange } from './health';

/** A number that rises with every change and once when the first load is over. */
function useChanges(
  listen: (listener: () => void) => () => void,
  load: () => Promise<unknown>,
): number {
  const [changes, setChanges] = useState(0);
  useEffect(() => {
    let isMounted = true;
    const count = () => {
      if (isMounted) setChanges((before) => before + 1);
    };
    const stop = listen(count);
    void load().then(count);
    return () => {
      isMounted = false;
      stop();
    };
  }, [listen, load]);
  return changes;
}

const loadCatalog = () => loadAggregatorCatalog();
const loadHealth = () => loadAggregatorHealth();

/** To draw again what is built from `connectorCatalog`. */
export const useAggregatorCatalog = (): number => useChanges(onAggregatorChange, loadCatalog);

/** To draw again what `isProviderDegraded` says. */
export const useAggregatorHealth = (): number => useChanges(onHealthChange, loadHealth);
