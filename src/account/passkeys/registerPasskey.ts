import { stripHostBrackets } from '../../engine/client/loopback';
import type { RequestCore } from '../../engine/client/requestCore';
import { onUserSignOut } from '../../engine/pageEvents';
import { asSentText } from '../../engine/records/coerce';
import { askPasskeys, PasskeyError496 } from './askPasskeys';
import { askWithProof } from './askWithProof';
import {
  assertWebAuthn,
  orCloud,
  passkeyCreationOptions,
  requireChallengeId,
  serializeAttestation,
  toPasskeyError,
} from './webAuthn';

const WEBAUTHN_WINDOW_TIMEOUT_MS = 20_000;

/** A passkey made for a host is good there and on the hosts below it. */
export function rpIdMatchesHost(rpId: string, host: string): boolean {
  const [wanted, actual] = [stripHostBrackets(rpId), stripHostBrackets(host)];
  return !wanted || !actual || actual === wanted || actual.endsWith(`.${wanted}`);
}

function assertRpIdMatchesPage(rpId: string): void {
  const host = window.location.hostname;
  if (rpIdMatchesHost(rpId, host)) return;
  const message = `Passkey rp.id "${rpId}" does not match this page (${host}). Open Tolva in Safari/Chrome on localhost${orCloud()}`;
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
    throw new PasskeyError496(
      'The Touch ID window did not open within 20 seconds',
      'passkey_timeout',
    );
  }
}

/** What the engine has agreed to, after all that it wanted to know first. */
interface Agreement {
  challengeId: string;
  publicKey: PublicKeyCredentialCreationOptions;
  expiresAt: number;
  /** This press has opened a window already, in which another passkey said yes. */
  hasAskedPasskey: boolean;
}

/** One whose window was refused or closed. The next press goes on with it: a code works only once, and
 * Safari opens one window for each press, which the confirmation may have used up. */
let unused: Agreement | null = null;
onUserSignOut(() => {
  unused = null;
});

function takeUnused(): Agreement | null {
  const found = unused;
  unused = null;
  return found && found.expiresAt > Date.now() ? found : null;
}

type Client = Pick<RequestCore, 'send590'>;

interface Options {
  /** The one of the last list. */
  rpId?: string | undefined;
  /** Of the authenticator app, which stands for an earlier passkey. */
  code?: string | undefined;
  timeoutMs?: number;
}

async function agree(client: Client, label: string, code?: string): Promise<Agreement> {
  const { answer, hasAskedPasskey } = await askWithProof(client, '/register/options', {
    action: 'add_passkey',
    fields: { label },
    code,
  });
  const publicKey = passkeyCreationOptions(answer);
  assertRpIdMatchesPage(publicKey.rp?.id ?? asSentText(answer.rpIdHint));
  const expiresAt = Date.now() + (publicKey.timeout ?? 0);
  return { challengeId: requireChallengeId(answer), publicKey, expiresAt, hasAskedPasskey };
}

/** Makes a passkey on this device. */
export async function registerPasskey(
  client: Client,
  label: string,
  { rpId, code, timeoutMs = WEBAUTHN_WINDOW_TIMEOUT_MS }: Options = {},
): Promise<void> {
  assertWebAuthn();
  assertRpIdMatchesPage(rpId ?? '');
  try {
    const agreement = takeUnused() ?? (await agree(client, label, code));
    const { challengeId, publicKey } = agreement;
    const credential = await createCredential(publicKey, timeoutMs).catch((failure) => {
      unused = { ...agreement, hasAskedPasskey: false };
      const error = toPasskeyError(failure);
      if (!agreement.hasAskedPasskey || error.code !== 'passkey_cancelled') throw error;
      throw new PasskeyError496('The browser wants another press', 'passkey_press_needed');
    });
    const response = serializeAttestation(credential);
    const answer = await askPasskeys(client, '/register/verify', { label, challengeId, response });
    if (answer.ok !== true) {
      throw new PasskeyError496('Passkey registration failed', 'passkey_verify_failed');
    }
  } catch (error) {
    throw toPasskeyError(error);
  }
}
