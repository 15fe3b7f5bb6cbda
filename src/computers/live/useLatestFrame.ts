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
    let isAsking = false;
    const free = () => shown && URL.revokeObjectURL(shown);

    // A slow line would drown in questions: the next one waits for the answer.
    async function look(): Promise<void> {
      if (isAsking) return;
      isAsking = true;
      const next = await latestFrame(computerId);
      isAsking = false;
      if (!isCurrent) {
        if (next) URL.revokeObjectURL(next);
        return;
      }
      if (next) {
        free();
        shown = next;
        setFrame(next);
      }
    }
    void look();
    const timer = setInterval(() => document.hidden || void look(), EVERY);
    return () => {
      isCurrent = false;
      clearInterval(timer);
      free();
      setFrame(null);
    };
  }, [computerId, isOn]);
  return frame;
}
