import { useCallback, useEffect, useState } from 'react';
import type { ComputerRecord } from '../shared/computerRecord';
import { listComputers } from '../shared/computersApi';
import type { LayerEntry } from './layerEntry';

/**
 * Loads the list of computers again for each view. A view can pass a computer on to the next view
 * with `add`, before the list has loaded.
 */
export function useLayerComputers(botId: string | undefined, entry: LayerEntry) {
  const [computers, setComputers] = useState<ComputerRecord[]>([]);
  const [isLoaded, setIsLoaded] = useState(false);
  useEffect(() => {
    if (entry.view === 'where' || entry.view === 'vps') return;
    let isCurrent = true;
    const show = (list: ComputerRecord[]) => {
      if (!isCurrent) return;
      setComputers(list);
      setIsLoaded(true);
    };
    listComputers(botId).then(
      (list) => show(list.computers),
      () => show([]),
    );
    return () => {
      isCurrent = false;
    };
  }, [botId, entry]);
  const add = useCallback((computer: ComputerRecord) => {
    setComputers((known) => [
      ...known.filter(({ computerId }) => computerId !== computer.computerId),
      computer,
    ]);
  }, []);
  return { computers, isLoaded, add };
}
