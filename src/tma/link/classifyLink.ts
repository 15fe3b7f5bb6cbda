import type { RawRecord } from '../../engine/records/coerce';
import { readOutcome } from '../signIn/signIn';

export type LinkOutcome = 'done' | 'signin' | 'unconfirmed' | 'expired' | 'error';

/** The answer's own word counts more than a status that says all is well. */
export function classifyLink(status: number, body: RawRecord): LinkOutcome {
  const outcome = readOutcome(body);
  if (status === 401 || ['unauthenticated', 'signin_required'].includes(outcome)) return 'signin';
  if (body.code === 'device_not_confirmed') return 'unconfirmed';
  const isGone = ['expired', 'invalid', 'not_found'].includes(outcome);
  if (isGone || status === 404 || status === 410) return 'expired';
  return status >= 200 && status < 300 && !body.error ? 'done' : 'error';
}
