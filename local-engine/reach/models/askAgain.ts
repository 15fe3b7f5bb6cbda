import { APICallError } from 'ai';
import { asFields, isRecord } from '../../base/http/input';
import { isCutOff, isUnpaid, ModelFailure, secondsToWait } from './failures';

/** How many seconds to wait before each further try, where the server does not say it: after a fault
 * of its own, and while it has too much to do. */
const usualWaits = [2, 6];
const busyWaits = [2, 4, 8, 15];

/** A line that broke. A server that is not there at all will not come within seconds. */
const dropped = /other side closed|hang up|ECONNRESET|EPIPE|ETIMEDOUT|UND_ERR/;

/** What servers say in the middle of their stream when they have too much to do. */
const busy = /overloaded|rate.?limit|server.?error|unavailable|time.?out|\b5\d\d\b/i;

function isPassing(error: unknown): boolean {
  if (error instanceof Error && error.cause instanceof ModelFailure) return false;
  if (isCutOff(error)) return true;
  if (APICallError.isInstance(error)) {
    const { statusCode: status, message, cause } = error;
    if (status === undefined) return dropped.test(`${message} ${asFields(cause).code}`);
    return status === 408 || (status === 429 && !isUnpaid(error)) || status >= 500;
  }
  if (error instanceof Error || !isRecord(error)) return false;
  return busy.test(`${error.message} ${error.type} ${error.code}`);
}

/** Whether a server only has too much to do. One that fails in another way will hardly mend itself. */
export function isBusy(error: unknown): boolean {
  if (!isPassing(error)) return false;
  if (!APICallError.isInstance(error)) return !isCutOff(error);
  return [429, 502, 503, 504, 529].includes(error.statusCode ?? 0);
}

/** In how many seconds the same request may well succeed; null when it would be in vain. */
export function whenToAskAgain(error: unknown, tries: number): number | null {
  if (!isPassing(error)) return null;
  const usual = isBusy(error)
    ? busyWaits[Math.min(tries, busyWaits.length) - 1]
    : usualWaits[tries - 1];
  if (usual === undefined) return null;
  return (APICallError.isInstance(error) && secondsToWait(error)) || usual;
}
