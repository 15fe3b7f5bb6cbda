import { jsonInit } from '../../engine/callApi';
import type { RequestCore } from '../../engine/client/requestCore';
import { asRecord, nonEmptyText } from '../../engine/records/coerce';

/**
 * Returns the challenge that the authenticator code has to answer, or null if the sign-in is
 * complete.
 */
export function pendingChallenge(answer: unknown): string | null {
  const { status, challengeId } = asRecord(answer);
  return status === 'second_factor_pending' ? nonEmptyText(challengeId) : null;
}

export const sendSecondFactor = (
  client: RequestCore,
  challengeId: string,
  code: string,
): Promise<unknown> =>
  client.request('/api/auth/second-factor', jsonInit('POST', { challengeId, code }));
