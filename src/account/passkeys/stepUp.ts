import type { RequestCore } from '../../engine/client/requestCore';
import { sha256Hex } from '../../engine/sha256Hex';
import { listPasskeys } from './listPasskeys';

/**
 * Hashes an action with its context, so that a confirmation is valid for nothing else. The engine
 * computes the same hash.
 */
export const stepUpActionDigest = (action: string, context?: object): string =>
  sha256Hex(JSON.stringify({ action, context }));

/**
 * Returns the digest that `PasskeyStepUpModal` has to confirm, or null for an account without
 * passkeys.
 */
export async function findStepUpDigest(
  client: Pick<RequestCore, 'send590'>,
  action: string,
  context: object,
): Promise<string | null> {
  const { recovery2fa } = await listPasskeys(client);
  return recovery2fa.passkeyEnabled ? stepUpActionDigest(action, context) : null;
}
