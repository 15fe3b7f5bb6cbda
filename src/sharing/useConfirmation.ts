import { useEffect, useRef, useState } from 'react';

const POLL_INTERVAL_MS = 3000;
const TIMEOUT_MS = 120_000;

/**
 * Polls every three seconds, for two minutes, until the user has confirmed something in another
 * app. `check` resolves to true when polling can stop.
 */
export function useConfirmation(check: () => Promise<boolean>) {
  const [round, setRound] = useState(0);
  const [isSlow, setIsSlow] = useState(false);
  const [isChecking, setIsChecking] = useState(false);
  const latestCheck = useRef(check);
  useEffect(() => {
    latestCheck.current = check;
  });

  useEffect(() => {
    const startedAt = Date.now();
    let isCurrent = true;
    let isRunning = false;
    async function poll() {
      if (isRunning) return;
      isRunning = true;
      setIsChecking(true);
      // A failed request does not stop the polling.
      const isDone = await latestCheck.current().catch(() => false);
      isRunning = false;
      if (!isCurrent) return;
      setIsChecking(false);
      if (isDone) window.clearInterval(timer);
    }
    const timer = window.setInterval(() => {
      if (Date.now() - startedAt <= TIMEOUT_MS) return void poll();
      window.clearInterval(timer);
      setIsSlow(true);
    }, POLL_INTERVAL_MS);
    setIsSlow(false);
    if (round > 0) void poll();
    return () => {
      isCurrent = false;
      window.clearInterval(timer);
    };
  }, [round]);

  return { isSlow, isChecking, checkNow: () => setRound((before) => before + 1) };
}
