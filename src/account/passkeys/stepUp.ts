import type { RequestCore } from '../../engine/client/requestCore';
import { sha256Hex } from '../../engine/sha256Hex';
import { listPasskeys } from './listPasskeys';

/** Names an action so exactly that a yes to it is good for no other. The engine counts the same. */
export const stepUpActionDigest = (action: string, context?: object): string =>
  sha256Hex(JSON.stringify({ action, context }));

/** What `PasskeyStepUpModal` has to confirm first; null for an account without passkeys. */
export async function findStepUpDigest(
  client: Pick<RequestCore, 'send590'>,
  action: string,
  context: object,
): Promise<string | null> {
  const { recovery2fa } = await listPasskeys(client);
  return recovery2fa.passkeyEnabled ? stepUpActionDigest(action, context) : null;
}
