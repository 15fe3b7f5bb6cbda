import { abortableDelay } from '../../../engine/abortableDelay';
import type { ThreadJob } from '../../../engine/endpoints/threadJob';
import { translate } from '../../../i18n/translate';
import { type DelegationExchange, isExchangeFinished, jobGraphExchanges } from './exchanges';

const THREAD_JOB_WAIT_MS = 25_000;
const THREAD_JOB_RETRY_DELAYS_MS = [2000, 5000, 15_000];
/**
 * Limits the request rate if the engine responds at once instead of holding the request (long
 * polling).
 */
const MIN_POLL_INTERVAL_MS = 1000;

interface PollOptions {
  wait?: number;
  version?: string;
}

interface FollowOptions {
  read: (asked: PollOptions, signal: AbortSignal) => Promise<ThreadJob>;
  onChange: (exchanges: DelegationExchange[]) => void;
  /** The thread is working or waiting for other bots. */
  isActive: boolean;
  signal: AbortSignal;
}

/** Reports the tasks that other bots do for a thread, until all of them are finished. */
export async function followThreadJob({
  read,
  onChange,
  isActive,
  signal,
}: FollowOptions): Promise<void> {
  let pollOptions: PollOptions = {};
  let failures = 0;
  while (!signal.aborted) {
    const requestedAt = Date.now();
    try {
      const job = await read(pollOptions, signal);
      if (signal.aborted) return;
      failures = 0;
      const exchanges = jobGraphExchanges(job, translate('Коллега'));
      onChange(exchanges);
      if (!isActive && exchanges.every(isExchangeFinished)) return;
      pollOptions = { wait: THREAD_JOB_WAIT_MS, version: job.version };
      await abortableDelay(MIN_POLL_INTERVAL_MS - (Date.now() - requestedAt), signal);
    } catch {
      const delay = THREAD_JOB_RETRY_DELAYS_MS[failures];
      if (signal.aborted || delay === undefined) return;
      failures += 1;
      await abortableDelay(delay, signal);
    }
  }
}
