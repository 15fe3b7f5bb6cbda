import type { RawRecord } from '../../engine/records/coerce';
import { readOutcome } from '../signIn/signIn';

export type LinkOutcome = 'done' | 'signin' | 'unconfirmed' | 'expired' | 'error';

/**
 * Converts a response to an outcome. The outcome in the body has priority over a successful
 * status code.
 */
export function classifyLink(status: number, body: RawRecord): LinkOutcome {
  const outcome = readOutcome(body);
  if (status === 401 || ['unauthenticated', 'signin_required'].includes(outcome)) return 'signin';
  if (body.code === 'device_not_confirmed') return 'unconfirmed';
  const isGone = ['expired', 'invalid', 'not_found'].includes(outcome);
  if (isGone || status === 404 || status === 410) return 'expired';
  return status >= 200 && status < 300 && !body.error ? 'done' : 'error';
}
