import { useEffect, useState } from 'react';

/**
 * Returns the current time and updates it at this interval. Pass null while no updates are
 * needed.
 */
export function useNow(intervalMs: number | null): number {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    if (intervalMs === null) return;
    const timer = setInterval(() => setNow(Date.now()), intervalMs);
    return () => clearInterval(timer);
  }, [intervalMs]);
  return now;
}
