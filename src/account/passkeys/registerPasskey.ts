import type { RequestCore } from '../../engine/client/core';
import { bareHost } from '../../engine/client/loopback';
import { asSentText } from '../../engine/records/coerce';
import { askPasskeys, PasskeyError496 } from './askPasskeys';
import { askWithProof } from './askWithProof';
import {
  assertWebAuthn,
  passkeyCreationOptions,
  requireChallengeId,
  serializeAttestation,
  toPasskeyError,
} from './webAuthn';

const WEBAUTHN_WINDOW_TIMEOUT_MS = 20_000;

/** A passkey made for a host is good there and on the hosts below it. */
export function rpIdMatchesHost(rpId: string, host: string): boolean {
  const [wanted, actual] = [bareHost(rpId), bareHost(host)];
  return !wanted || !actual || actual === wanted || actual.endsWith(`.${wanted}`);
}

function assertRpIdMatchesPage(rpId: string): void {
  const host = window.location.hostname;
  if (rpIdMatchesHost(rpId, host)) return;
  const message = `Passkeys of ${rpId} cannot be made at ${host}`;
  throw new PasskeyError496(message, 'passkey_origin_unsupported');
}

/** Some windows never show the question of the operating system; nobody waits for them for ever. */
async function createCredential(
  publicKey: PublicKeyCredentialCreationOptions,
  timeoutMs: number,
): Promise<Credential | null> {
  const signal = AbortSignal.timeout(timeoutMs);
  try {
    return await navigator.credentials.create({ publicKey, signal });
  } catch (error) {
    if (!signal.aborted) throw error;
    throw new PasskeyError496('The window for the Passkey did not open', 'passkey_timeout');
  }
}

interface Options {
  /** The one of the last list. */
  rpId?: string | undefined;
  /** Of the authenticator app, which stands for an earlier passkey. */
  code?: string | undefined;
  timeoutMs?: number;
}

/** Makes a passkey on this device. */
export async function registerPasskey(
  client: Pick<RequestCore, 'send590'>,
  label: string,
  { rpId, code, timeoutMs = WEBAUTHN_WINDOW_TIMEOUT_MS }: Options = {},
): Promise<void> {
  assertWebAuthn();
  assertRpIdMatchesPage(rpId ?? '');
  try {
    const asked = await askWithProof(client, '/register/options', {
      action: 'add_passkey',
      fields: { label },
      code,
    });
    const challengeId = requireChallengeId(asked);
    const publicKey = passkeyCreationOptions(asked);
    assertRpIdMatchesPage(publicKey.rp?.id ?? asSentText(asked.rpIdHint));
    const response = serializeAttestation(await createCredential(publicKey, timeoutMs));
    const answer = await askPasskeys(client, '/register/verify', { label, challengeId, response });
    if (answer.ok !== true) {
      throw new PasskeyError496('Passkey registration failed', 'passkey_verify_failed');
    }
  } catch (error) {
    throw toPasskeyError(error);
  }
}
