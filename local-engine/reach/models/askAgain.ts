import { APICallError } from 'ai';
import { asFields, isRecord } from '../../base/http/input';
import { isCutOff, isUnpaid, ModelFailure, secondsToWait } from './failures';

/** How many seconds to wait before the second and the third try, where the server does not say it. */
const usualWaits = [2, 6];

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

/** In how many seconds the same request may well succeed; null when it would be in vain. */
export function whenToAskAgain(error: unknown, tries: number): number | null {
  const usual = usualWaits[tries - 1];
  if (usual === undefined || !isPassing(error)) return null;
  return (APICallError.isInstance(error) && secondsToWait(error)) || usual;
}
