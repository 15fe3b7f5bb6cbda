import type { RequestCore } from '../../engine/client/requestCore';
import { nonEmptyText } from '../../engine/records/coerce';
import { askPasskeys, PasskeyError496 } from './askPasskeys';
import {
  assertWebAuthn,
  passkeyRequestOptions,
  requireChallengeId,
  serializeAssertion,
  toPasskeyError,
} from './webAuthn';

/**
 * Lets the user confirm with a passkey. With the digest of an action the engine gives a token that
 * opens this one action, once.
 */
export async function confirmWithPasskey(
  client: Pick<RequestCore, 'send590'>,
  action: string,
  actionDigest?: string,
): Promise<{ stepUpToken: string | null }> {
  assertWebAuthn();
  const confirmed = { action, ...(actionDigest && { actionDigest }) };
  try {
    const asked = await askPasskeys(client, '/auth/options', confirmed);
    const challengeId = requireChallengeId(asked);
    const publicKey = passkeyRequestOptions(asked);
    const response = serializeAssertion(await navigator.credentials.get({ publicKey }));
    const answer = await askPasskeys(client, '/auth/verify', {
      ...confirmed,
      challengeId,
      response,
    });
    if (answer.ok !== true) {
      throw new PasskeyError496('Passkey verification failed', 'passkey_verify_failed');
    }
    return { stepUpToken: nonEmptyText(answer.stepUpToken) };
  } catch (error) {
    throw toPasskeyError(error);
  }
}
