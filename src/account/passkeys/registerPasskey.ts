import type { RequestCore } from '../../engine/client/requestCore';
import { stripHostBrackets } from '../../engine/hosts';
import { onUserSignOut } from '../../engine/pageEvents';
import { asSentText } from '../../engine/records/coerce';
import { callPasskeyApi, PasskeyError496 } from './callPasskeyApi';
import { callWithStepUp } from './callWithStepUp';
import {
  assertWebAuthn,
  getCloudHostHint,
  passkeyCreationOptions,
  requireChallengeId,
  serializeAttestation,
  toPasskeyError,
} from './webAuthn';

const WEBAUTHN_WINDOW_TIMEOUT_MS = 20_000;

/**
 * Whether passkeys that are bound to the host name `rpId` work on this host. They also work on
 * its subdomains.
 */
export function rpIdMatchesHost(rpId: string, host: string): boolean {
  const [wanted, actual] = [stripHostBrackets(rpId), stripHostBrackets(host)];
  return !wanted || !actual || actual === wanted || actual.endsWith(`.${wanted}`);
}

function assertRpIdMatchesPage(rpId: string): void {
  const host = window.location.hostname;
  if (rpIdMatchesHost(rpId, host)) return;
  const message = `Passkey rp.id "${rpId}" does not match this page (${host}). Open Tolva in Safari/Chrome on localhost${getCloudHostHint()}`;
  throw new PasskeyError496(message, 'passkey_origin_unsupported');
}

/** Some windows never show the system prompt, so the request has a timeout. */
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

/** The options for a new passkey, after the engine has allowed it. */
interface PendingRegistration {
  challengeId: string;
  publicKey: PublicKeyCredentialCreationOptions;
  expiresAt: number;
  /** This click has already shown a prompt, to confirm with another passkey. */
  hasAskedPasskey: boolean;
}

/**
 * A registration whose prompt was rejected or closed. The next click continues it: a code works
 * only once, and Safari shows one prompt per click, which the confirmation may have used up.
 */
let pendingRegistration: PendingRegistration | null = null;
onUserSignOut(() => {
  pendingRegistration = null;
});

function consumePendingRegistration(): PendingRegistration | null {
  const found = pendingRegistration;
  pendingRegistration = null;
  return found && found.expiresAt > Date.now() ? found : null;
}

type Client = Pick<RequestCore, 'send590'>;

interface RegisterOptions {
  /** The host name that the account's passkeys are bound to, from the last loaded list. */
  rpId?: string | undefined;
  /**
   * The code of the authenticator app, which replaces the confirmation with an existing passkey.
   */
  code?: string | undefined;
  timeoutMs?: number;
}

async function requestRegistration(
  client: Client,
  label: string,
  code?: string,
): Promise<PendingRegistration> {
  const { answer, hasAskedPasskey } = await callWithStepUp(client, '/register/options', {
    action: 'add_passkey',
    fields: { label },
    code,
  });
  const publicKey = passkeyCreationOptions(answer);
  assertRpIdMatchesPage(publicKey.rp?.id ?? asSentText(answer.rpIdHint));
  const expiresAt = Date.now() + (publicKey.timeout ?? 0);
  return { challengeId: requireChallengeId(answer), publicKey, expiresAt, hasAskedPasskey };
}

export async function registerPasskey(
  client: Client,
  label: string,
  { rpId, code, timeoutMs = WEBAUTHN_WINDOW_TIMEOUT_MS }: RegisterOptions = {},
): Promise<void> {
  assertWebAuthn();
  assertRpIdMatchesPage(rpId ?? '');
  try {
    const registration =
      consumePendingRegistration() ?? (await requestRegistration(client, label, code));
    const { challengeId, publicKey } = registration;
    const credential = await createCredential(publicKey, timeoutMs).catch((failure) => {
      pendingRegistration = { ...registration, hasAskedPasskey: false };
      const error = toPasskeyError(failure);
      if (!registration.hasAskedPasskey || error.code !== 'passkey_cancelled') throw error;
      throw new PasskeyError496('The browser wants another press', 'passkey_press_needed');
    });
    const response = serializeAttestation(credential);
    const answer = await callPasskeyApi(client, '/register/verify', {
      label,
      challengeId,
      response,
    });
    if (answer.ok !== true) {
      throw new PasskeyError496('Passkey registration failed', 'passkey_verify_failed');
    }
  } catch (error) {
    throw toPasskeyError(error);
  }
}
