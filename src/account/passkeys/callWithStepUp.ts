import type { RequestCore } from '../../engine/client/requestCore';
import type { RawRecord } from '../../engine/records/coerce';
import { callPasskeyApi, getPasskeyErrorCode } from './callPasskeyApi';
import { confirmWithPasskey } from './confirmWithPasskey';
import { stepUpActionDigest } from './stepUp';

interface ProtectedChange {
  /**
   * The action and its context, named exactly as in the engine, because both are part of the
   * digest.
   */
  action: string;
  context?: object;
  fields?: object;
  /** The code of the authenticator app, if the user has entered one. */
  code?: string | undefined;
}

interface StepUpResult {
  answer: RawRecord;
  /** The browser has shown a passkey prompt, and may require another click before the next one. */
  hasAskedPasskey: boolean;
}

/**
 * Requests a change of the user's sign-in methods. Outside the engine's own computer this
 * requires a code of the authenticator app, or a passkey confirmation if the account has a
 * passkey.
 */
export async function callWithStepUp(
  client: Pick<RequestCore, 'send590'>,
  path: string,
  { action, context = {}, fields = {}, code }: ProtectedChange,
): Promise<StepUpResult> {
  try {
    const answer = await callPasskeyApi(client, path, { ...fields, ...(code && { code }) });
    return { answer, hasAskedPasskey: false };
  } catch (failure) {
    if (getPasskeyErrorCode(failure) !== 'step_up_needed') throw failure;
    const digest = stepUpActionDigest(action, context);
    const { stepUpToken: token } = await confirmWithPasskey(client, action, digest);
    const answer = await callPasskeyApi(client, path, {
      ...fields,
      stepUpGrant: { token, digest },
    });
    return { answer, hasAskedPasskey: true };
  }
}
