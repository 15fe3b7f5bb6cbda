import { useEffect, useState } from 'react';
import { latestFrame } from '../../engine/endpoints/screenSessions';

const FRAME_INTERVAL_MS = 700;

/** Returns the latest screenshot as a blob URL while `isOn`, and revokes the previous one. */
export function useLatestFrame(computerId: string, isOn: boolean): string | null {
  const [frame, setFrame] = useState<string | null>(null);
  useEffect(() => {
    if (!isOn) return;
    let isCurrent = true;
    let shown: string | null = null;
    let isLoading = false;
    const revokeUrl = () => shown && URL.revokeObjectURL(shown);

    // Does not start a request while the previous one is running. Otherwise requests would pile
    // up on a slow connection.
    async function loadFrame(): Promise<void> {
      if (isLoading) return;
      isLoading = true;
      const next = await latestFrame(computerId);
      isLoading = false;
      if (!isCurrent) {
        if (next) URL.revokeObjectURL(next);
        return;
      }
      if (next) {
        revokeUrl();
        shown = next;
        setFrame(next);
      }
    }
    void loadFrame();
    const timer = setInterval(() => document.hidden || void loadFrame(), FRAME_INTERVAL_MS);
    return () => {
      isCurrent = false;
      clearInterval(timer);
      revokeUrl();
      setFrame(null);
    };
  }, [computerId, isOn]);
  return frame;
}
