import type { RequestCore } from '../../engine/client/core';
import { listPasskeys } from './listPasskeys';

/** Names an action so exactly that a yes to it is good for no other. The engine counts the same. */
export async function stepUpActionDigest(action: string, context?: object): Promise<string> {
  const text = new TextEncoder().encode(JSON.stringify({ action, context }));
  const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', text));
  return Array.from(digest, (byte) => byte.toString(16).padStart(2, '0')).join('');
}

/** What `PasskeyStepUpModal` has to confirm first; null for an account without passkeys. */
export async function findStepUpDigest(
  client: Pick<RequestCore, 'send590'>,
  action: string,
  context: object,
): Promise<string | null> {
  const { recovery2fa } = await listPasskeys(client);
  return recovery2fa.passkeyEnabled ? stepUpActionDigest(action, context) : null;
}
