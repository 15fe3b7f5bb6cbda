import { useEffect, useState } from 'react';
import { latestFrame } from '../../engine/endpoints/screenSessions';

const EVERY = 700;

/** The newest picture of a screen while `isOn`, as an address; the one before is freed. */
export function useLatestFrame(computerId: string, isOn: boolean): string | null {
  const [frame, setFrame] = useState<string | null>(null);
  useEffect(() => {
    if (!isOn) return;
    let isCurrent = true;
    let shown: string | null = null;
    let timer: ReturnType<typeof setTimeout>;
    const free = () => shown && URL.revokeObjectURL(shown);

    async function look(): Promise<void> {
      const next = document.hidden ? null : await latestFrame(computerId);
      if (!isCurrent) {
        if (next) URL.revokeObjectURL(next);
        return;
      }
      if (next) {
        free();
        shown = next;
        setFrame(next);
      }
      // The next one is asked for only when this one is there: a slow line would drown in them.
      timer = setTimeout(look, EVERY);
    }
    void look();
    return () => {
      isCurrent = false;
      clearTimeout(timer);
      free();
      setFrame(null);
    };
  }, [computerId, isOn]);
  return frame;
}
