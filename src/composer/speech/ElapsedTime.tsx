import { formatMinutesSeconds } from '../../i18n/formatMinutesSeconds';
import { useNow } from '../../shell/kit/useNow';

/**
 * Formats the elapsed time in minutes and seconds. There are no hours: after 59:59 the minutes
 * continue to count.
 */
export const formatElapsed = (since: number, now: number): string =>
  formatMinutesSeconds(Math.floor((now - since) / 1000) * 1000);

interface ElapsedTimeProps {
  since: number;
  isStopped?: boolean;
  className?: string;
}

export function ElapsedTime({ since, isStopped, className }: ElapsedTimeProps) {
  const now = useNow(isStopped ? null : 250);
  // A live region around the timer would announce it every second, so its own `aria-live` is off.
  return (
    <b role="timer" aria-live="off" className={className}>
      {formatElapsed(since, now)}
    </b>
  );
}
