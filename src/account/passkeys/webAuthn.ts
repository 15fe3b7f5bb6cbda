import { cloudOrigins } from '../../engine/client/addresses';
import { asRecord, asSentText, type RawRecord } from '../../engine/records/coerce';
import { PasskeyError496 } from './askPasskeys';

export const isWebAuthnAvailable = (): boolean =>
  typeof PublicKeyCredential === 'function' &&
  typeof navigator.credentials?.get === 'function' &&
  typeof navigator.credentials.create === 'function';

export function assertWebAuthn(): void {
  if (isWebAuthnAvailable()) return;
  throw new PasskeyError496('This browser does not support Passkeys', 'passkey_unsupported');
}

/** Bytes travel as base64 whose signs may stand in an address. */
const toBytes = (text: unknown) =>
  Uint8Array.from(atob(asSentText(text).replace(/-/g, '+').replace(/_/g, '/')), (sign) =>
    sign.charCodeAt(0),
  );

const toText = (bytes: ArrayBuffer): string =>
  btoa(String.fromCharCode(...new Uint8Array(bytes)))
    .replace(/\+/g, '-')
    .replace(/\//g, '_')
    .replace(/=+$/, '');

/** Engines wrap the options in different ways. */
function findOptions(answer: RawRecord): RawRecord {
  const { options, publicKey } = answer;
  return asRecord(asRecord(options).publicKey ?? options ?? publicKey ?? answer);
}

const withBytes = (credentials: unknown[]): PublicKeyCredentialDescriptor[] =>
  credentials.map((one) => ({
    ...asRecord(one),
    type: 'public-key',
    id: toBytes(asRecord(one).id),
  }));

export function passkeyRequestOptions(answer: RawRecord): PublicKeyCredentialRequestOptions {
  const { allowCredentials, ...options } = findOptions(answer);
  return {
    ...options,
    challenge: toBytes(options.challenge),
    ...(Array.isArray(allowCredentials) && { allowCredentials: withBytes(allowCredentials) }),
  };
}

export function passkeyCreationOptions(answer: RawRecord): PublicKeyCredentialCreationOptions {
  const { excludeCredentials, ...options } = findOptions(answer);
  const user = asRecord(options.user);
  return {
    ...(options as unknown as PublicKeyCredentialCreationOptions),
    challenge: toBytes(options.challenge),
    user: { ...(user as unknown as PublicKeyCredentialUserEntity), id: toBytes(user.id) },
    ...(Array.isArray(excludeCredentials) && { excludeCredentials: withBytes(excludeCredentials) }),
  };
}

function expectPasskey(credential: Credential | null): PublicKeyCredential {
  if (credential instanceof PublicKeyCredential) return credential;
  throw new PasskeyError496('No Passkey was returned', 'passkey_empty');
}

const describe = (credential: PublicKeyCredential) => ({
  id: credential.id,
  rawId: toText(credential.rawId),
  type: credential.type,
  authenticatorAttachment: credential.authenticatorAttachment,
  clientExtensionResults: credential.getClientExtensionResults(),
});

/** The proof that the user has the passkey, as the engine reads it. */
export function serializeAssertion(answer: Credential | null) {
  const credential = expectPasskey(answer);
  const response = credential.response as AuthenticatorAssertionResponse;
  return {
    ...describe(credential),
    response: {
      clientDataJSON: toText(response.clientDataJSON),
      authenticatorData: toText(response.authenticatorData),
      signature: toText(response.signature),
      userHandle: response.userHandle && toText(response.userHandle),
    },
  };
}

/** A new passkey, as the engine reads it. */
export function serializeAttestation(answer: Credential | null) {
  const credential = expectPasskey(answer);
  const response = credential.response as AuthenticatorAttestationResponse;
  return {
    ...describe(credential),
    response: {
      clientDataJSON: toText(response.clientDataJSON),
      attestationObject: toText(response.attestationObject),
      transports: response.getTransports?.() ?? [],
    },
  };
}

export function requireChallengeId({ challengeId }: RawRecord): string {
  if (typeof challengeId === 'string' && challengeId !== '') return challengeId;
  throw new PasskeyError496('Passkey challenge id missing', 'invalid_challenge_id');
}

/** Where else passkeys work, as far as this build knows. */
export function orCloud(): string {
  const [cloud] = cloudOrigins();
  return cloud ? ` or ${new URL(cloud).host}` : '';
}

const cancelled = [
  'passkey_cancelled',
  'Passkey confirmation was cancelled or biometrics are unavailable',
] as const;
const failures: Record<string, readonly [code: string, message: string]> = {
  SecurityError: [
    'passkey_origin_unsupported',
    'Passkeys are not allowed on this origin (IP address or app window). Open Tolva in Safari/Chrome on localhost',
  ],
  NotAllowedError: cancelled,
  AbortError: cancelled,
  InvalidStateError: ['passkey_already_registered', 'This Passkey is already registered'],
};
const otherFailure = [
  'webauthn_failed',
  'The browser could not complete Passkey confirmation',
] as const;

/** Whatever the browser reports, the screens need to know only these codes. */
export function toPasskeyError(error: unknown): PasskeyError496 {
  if (error instanceof PasskeyError496) return error;
  const name = typeof error === 'object' && error && 'name' in error ? String(error.name) : '';
  const [code, message] = failures[name] ?? otherFailure;
  return new PasskeyError496(name === 'SecurityError' ? message + orCloud() : message, code);
}
