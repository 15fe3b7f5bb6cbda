import { useCallback, useEffect, useState } from 'react';
import { listComputers } from '../core/api';
import type { ComputerRecord } from '../core/records';
import type { Entry } from './entries';

/** The computers of the user, read anew for each view, with those that a view has handed over. */
export function useLayerComputers(botId: string | undefined, entry: Entry) {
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
