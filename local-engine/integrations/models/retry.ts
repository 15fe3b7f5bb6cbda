import { APICallError } from 'ai';
import { asFields } from '../../base/http/input';
import { isPaymentRequired, isResponseCutOff, ModelError, retryAfterSeconds } from './modelErrors';

/**
 * Seconds before each retry, after a server error and while the server is overloaded. Used if the
 * server does not say how long to wait. While it is overloaded, the last delay repeats, and
 * `ModelRetry` decides when to give up.
 */
const errorRetryDelays = [2, 6];
const busyRetryDelays = [2, 4, 8, 15];

/**
 * Errors of a connection that broke, after which a retry helps. A server that refuses connections
 * is not in the list, because it will not be back within seconds.
 */
const droppedConnectionPattern = /other side closed|hang up|ECONNRESET|EPIPE|ETIMEDOUT|UND_ERR/;

function isTransientError(error: unknown): boolean {
  if (error instanceof Error && error.cause instanceof ModelError) return false;
  if (isResponseCutOff(error)) return true;
  if (!APICallError.isInstance(error)) return false;
  const { statusCode: status, message, cause } = error;
  if (status === undefined)
    return droppedConnectionPattern.test(`${message} ${asFields(cause).code}`);
  return status === 408 || (status === 429 && !isPaymentRequired(error)) || status >= 500;
}

/**
 * Whether the server is only overloaded or limits the rate. Waiting seldom helps against other
 * errors.
 */
export function isServerBusy(error: unknown): boolean {
  if (!isTransientError(error) || !APICallError.isInstance(error)) return false;
  return [429, 502, 503, 504, 529].includes(error.statusCode ?? 0);
}

/** Returns the seconds to wait before the next attempt, or null if a retry is pointless. */
export function secondsUntilRetry(error: unknown, attempt: number): number | null {
  if (!isTransientError(error)) return null;
  const delay = isServerBusy(error)
    ? busyRetryDelays[Math.min(attempt, busyRetryDelays.length) - 1]
    : errorRetryDelays[attempt - 1];
  if (delay === undefined) return null;
  return (APICallError.isInstance(error) && retryAfterSeconds(error)) || delay;
}
