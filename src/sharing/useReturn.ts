import { useEffect, useRef } from 'react';
import { useWorkspace } from '../shell/screens/useWorkspace';
import { awaitReturn } from './awaitReturn';

/** As long as `closed` names what the person cannot open, looks whether it is open by now. */
export function useReturn<Found>(
  closed: string | null,
  look: (closed: string) => Promise<Found>,
  onOpen: (found: Found) => unknown,
): void {
  const { engine } = useWorkspace();
  const last = useRef({ look, onOpen });
  useEffect(() => {
    last.current = { look, onOpen };
  });
  useEffect(() => {
    if (closed === null) return;
    let isWaiting = true;
    const stop = awaitReturn(async () => {
      const found = await last.current.look(closed);
      if (isWaiting) await last.current.onOpen(found);
    }, engine);
    return () => {
      isWaiting = false;
      stop();
    };
  }, [closed, engine]);
}
