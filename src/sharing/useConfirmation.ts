import { useEffect, useRef, useState } from 'react';

const EVERY_MS = 3000;
const PATIENCE_MS = 120_000;

/**
 * Looks every three seconds whether somebody has confirmed elsewhere, for two minutes. `check`
 * resolves to true once there is nothing more to wait for.
 */
export function useConfirmation(check: () => Promise<boolean>) {
  const [round, setRound] = useState(0);
  const [isSlow, setIsSlow] = useState(false);
  const [isChecking, setIsChecking] = useState(false);
  const latest = useRef(check);
  useEffect(() => {
    latest.current = check;
  });

  useEffect(() => {
    const startedAt = Date.now();
    let isCurrent = true;
    let isRunning = false;
    async function look() {
      if (isRunning) return;
      isRunning = true;
      setIsChecking(true);
      // The next look may find a connection again.
      const isDone = await latest.current().catch(() => false);
      isRunning = false;
      if (!isCurrent) return;
      setIsChecking(false);
      if (isDone) window.clearInterval(timer);
    }
    const timer = window.setInterval(() => {
      if (Date.now() - startedAt <= PATIENCE_MS) return void look();
      window.clearInterval(timer);
      setIsSlow(true);
    }, EVERY_MS);
    setIsSlow(false);
    if (round > 0) void look();
    return () => {
      isCurrent = false;
      window.clearInterval(timer);
    };
  }, [round]);

  return { isSlow, isChecking, checkNow: () => setRound((before) => before + 1) };
}
