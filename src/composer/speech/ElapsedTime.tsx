import { useEffect, useState } from 'react';

/** Minutes go on counting after an hour. */
export function formatElapsed(since: number, now: number): string {
  const seconds = Math.max(0, Math.floor((now - since) / 1000));
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`;
}

interface ElapsedTimeProps {
  since: number;
  /** Nothing goes on at the moment. */
  isStopped?: boolean;
  className?: string;
}

/** How long somebody has been speaking. */
export function ElapsedTime({ since, isStopped, className }: ElapsedTimeProps) {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    if (isStopped) return;
    const timer = setInterval(() => setNow(Date.now()), 250);
    return () => clearInterval(timer);
  }, [isStopped]);
  // What stands around it is read out when it changes, but not each second.
  return (
    <b role="timer" aria-live="off" className={className}>
      {formatElapsed(since, now)}
    </b>
  );
}
