import type { RequestCore } from '../../engine/client/requestCore';
import type { RawRecord } from '../../engine/records/coerce';
import { askPasskeys, passkeyFailureCode } from './askPasskeys';
import { confirmWithPasskey } from './confirmWithPasskey';
import { stepUpActionDigest } from './stepUp';

interface Change {
  /** Names the change and what it is about, as the engine does. */
  action: string;
  context?: object;
  fields?: object;
  /** Of the authenticator app, if the user has typed one. */
  code?: string | undefined;
}

interface Granted {
  answer: RawRecord;
  /** The browser has opened a window for it, and may want another press before the next one. */
  hasAskedPasskey: boolean;
}

/** Asks for a change of what proves who the user is. Away from the engine's computer that takes a code of
 * the authenticator app, or any passkey of an account that has one. */
export async function askWithProof(
  client: Pick<RequestCore, 'send590'>,
  path: string,
  { action, context = {}, fields = {}, code }: Change,
): Promise<Granted> {
  try {
    const answer = await askPasskeys(client, path, { ...fields, ...(code && { code }) });
    return { answer, hasAskedPasskey: false };
  } catch (failure) {
    if (passkeyFailureCode(failure) !== 'step_up_needed') throw failure;
    const digest = stepUpActionDigest(action, context);
    const { stepUpToken: token } = await confirmWithPasskey(client, action, digest);
    const answer = await askPasskeys(client, path, { ...fields, stepUpGrant: { token, digest } });
    return { answer, hasAskedPasskey: true };
  }
}
