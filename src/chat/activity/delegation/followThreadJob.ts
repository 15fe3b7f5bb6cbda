import { abortableDelay } from '../../../engine/abortableDelay';
import type { ThreadJob } from '../../../engine/endpoints/threadJob';
import { translate } from '../../../i18n/translate';
import { type DelegationExchange, isExchangeFinished, jobGraphExchanges } from './exchanges';

const THREAD_JOB_WAIT_MS = 25_000;
const THREAD_JOB_RETRY_DELAYS_MS = [2000, 5000, 15_000];
/** An engine that answers at once instead of waiting is not asked without a break. */
const LEAST_PAUSE = 1000;

interface Asked {
  wait?: number;
  version?: string;
}

interface FollowOptions {
  read: (asked: Asked, signal: AbortSignal) => Promise<ThreadJob>;
  onChange: (exchanges: DelegationExchange[]) => void;
  /** The thread works, or waits for others. */
  isActive: boolean;
  signal: AbortSignal;
}

/** Tells how the parts of a thread's job stand until all of them are finished. */
export async function followThreadJob({
  read,
  onChange,
  isActive,
  signal,
}: FollowOptions): Promise<void> {
  let asked: Asked = {};
  let failures = 0;
  while (!signal.aborted) {
    const askedAt = Date.now();
    try {
      const job = await read(asked, signal);
      if (signal.aborted) return;
      failures = 0;
      const exchanges = jobGraphExchanges(job, translate('Коллега'));
      onChange(exchanges);
      if (!isActive && exchanges.every(isExchangeFinished)) return;
      asked = { wait: THREAD_JOB_WAIT_MS, version: job.version };
      await abortableDelay(LEAST_PAUSE - (Date.now() - askedAt), signal);
    } catch {
      const delay = THREAD_JOB_RETRY_DELAYS_MS[failures];
      if (signal.aborted || delay === undefined) return;
      failures += 1;
      await abortableDelay(delay, signal);
    }
  }
}
