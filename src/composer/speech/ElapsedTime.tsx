import { formatMinutesSeconds } from '../../i18n/formatMinutesSeconds';
import { useNow } from '../../shell/kit/useNow';

/** Minutes go on counting after an hour. */
export const formatElapsed = (since: number, now: number): string =>
  formatMinutesSeconds(Math.floor((now - since) / 1000) * 1000);

interface ElapsedTimeProps {
  since: number;
  /** Nothing goes on at the moment. */
  isStopped?: boolean;
  className?: string;
}

/** How long somebody has been speaking. */
export function ElapsedTime({ since, isStopped, className }: ElapsedTimeProps) {
  const now = useNow(isStopped ? null : 250);
  // What stands around it is read out when it changes, but not each second.
  return (
    <b role="timer" aria-live="off" className={className}>
      {formatElapsed(since, now)}
    </b>
  );
}
