/*
 * Gets a challenge from the engine, has the browser sign it with a passkey and sends the signed
 * response back for verification. Failures in these steps leave through `toPasskeyError`.
 */
import type { RequestCore } from '../../engine/client/requestCore';
import { nonEmptyText } from '../../engine/records/coerce';
import { callPasskeyApi, PasskeyError496 } from './callPasskeyApi';
import {
  assertWebAuthn,
  passkeyRequestOptions,
  requireChallengeId,
  serializeAssertion,
  toPasskeyError,
} from './webAuthn';

/**
 * Asks the user for a passkey confirmation. With an action digest, the engine returns a token
 * that allows this action once.
 */
export async function confirmWithPasskey(
  client: Pick<RequestCore, 'send590'>,
  action: string,
  actionDigest?: string,
): Promise<{ stepUpToken: string | null }> {
  assertWebAuthn();
  // Both requests carry this same action and digest. A missing digest is left out of the body.
  const confirmed = { action, ...(actionDigest && { actionDigest }) };
  try {
    const asked = await callPasskeyApi(client, '/auth/options', confirmed);
    const challengeId = requireChallengeId(asked);
    const publicKey = passkeyRequestOptions(asked);
    const response = serializeAssertion(await navigator.credentials.get({ publicKey }));
    const answer = await callPasskeyApi(client, '/auth/verify', {
      ...confirmed,
      challengeId,
      response,
    });
    // `callPasskeyApi` rejects only `ok: false`, so an answer without `ok` gets this far and is
    // refused here.
    if (answer.ok !== true) {
      throw new PasskeyError496('Passkey verification failed', 'passkey_verify_failed');
    }
    return { stepUpToken: nonEmptyText(answer.stepUpToken) };
  } catch (error) {
    throw toPasskeyError(error);
  }
}
