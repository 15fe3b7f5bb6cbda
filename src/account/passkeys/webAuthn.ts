/*
 * Translates between the engine's JSON and the browser's WebAuthn API. Options from the engine go
 * through findOptions and have their base64url fields decoded to bytes before the browser gets
 * them. The credential that the browser returns takes the opposite way: requirePasskey checks it,
 * then its buffers are encoded as text. Failures on either way end up as a PasskeyError496, thrown
 * here directly or made from a browser error by toPasskeyError.
 */
import { cloudOrigins } from '../../engine/client/addresses';
import { asRecord, asSentText, type RawRecord } from '../../engine/records/coerce';
import { PasskeyError496 } from './callPasskeyApi';

/**
 * Using typeof on the global does not throw where PublicKeyCredential is undefined. Browsers leave
 * out navigator.credentials on insecure origins, hence the optional chaining; the last check can
 * do without it, since the one before has proved that the object exists.
 */
export const isWebAuthnAvailable = (): boolean =>
  typeof PublicKeyCredential === 'function' &&
  typeof navigator.credentials?.get === 'function' &&
  typeof navigator.credentials.create === 'function';

export function assertWebAuthn(): void {
  if (isWebAuthnAvailable()) return;
  throw new PasskeyError496('This browser does not support Passkeys', 'passkey_unsupported');
}

/** The engine sends and expects binary data as base64url. */
const decodeBase64Url = (text: unknown) =>
  Uint8Array.from(atob(asSentText(text).replace(/-/g, '+').replace(/_/g, '/')), (character) =>
    character.charCodeAt(0),
  );

/**
 * The bytes 0xFB 0xFF become "+/8=" in base64 and "-_8" here. Each byte is passed as a separate
 * argument to String.fromCharCode, so this is meant for short buffers such as ids and signatures.
 */
const encodeBase64Url = (bytes: ArrayBuffer): string =>
  btoa(String.fromCharCode(...new Uint8Array(bytes)))
    .replace(/\+/g, '-')
    .replace(/\//g, '_')
    .replace(/=+$/, '');

/** Finds the passkey options in a response. Their place in it differs between engine versions. */
function findOptions(answer: RawRecord): RawRecord {
  const { options, publicKey } = answer;
  // The most deeply nested place wins: options.publicKey, then options, then publicKey, and
  // finally the answer itself. For { options: { publicKey: X } } and for { publicKey: X } the
  // result is X.
  return asRecord(asRecord(options).publicKey ?? options ?? publicKey ?? answer);
}

const decodeCredentials = (credentials: unknown[]): PublicKeyCredentialDescriptor[] =>
  credentials.map((one) => ({
    ...asRecord(one),
    type: 'public-key',
    id: decodeBase64Url(asRecord(one).id),
  }));

export function passkeyRequestOptions(answer: RawRecord): PublicKeyCredentialRequestOptions {
  // The list is taken out of the rest, so that its text ids cannot reach the browser through the
  // spread below. If it is not an array, the result has no allowCredentials key at all, because
  // spreading false adds nothing.
  const { allowCredentials, ...options } = findOptions(answer);
  return {
    ...options,
    challenge: decodeBase64Url(options.challenge),
    ...(Array.isArray(allowCredentials) && {
      allowCredentials: decodeCredentials(allowCredentials),
    }),
  };
}

export function passkeyCreationOptions(answer: RawRecord): PublicKeyCredentialCreationOptions {
  // Works like the request options, but a new passkey also has a user, whose id must be bytes as
  // well.
  const { excludeCredentials, ...options } = findOptions(answer);
  const user = asRecord(options.user);
  return {
    ...(options as unknown as PublicKeyCredentialCreationOptions),
    challenge: decodeBase64Url(options.challenge),
    user: { ...(user as unknown as PublicKeyCredentialUserEntity), id: decodeBase64Url(user.id) },
    ...(Array.isArray(excludeCredentials) && {
      excludeCredentials: decodeCredentials(excludeCredentials),
    }),
  };
}

/**
 * Refuses null and also credentials of another kind, such as a password, so the serializers can
 * read the passkey fields afterwards.
 */
function requirePasskey(credential: Credential | null): PublicKeyCredential {
  if (credential instanceof PublicKeyCredential) return credential;
  throw new PasskeyError496('No Passkey was returned', 'passkey_empty');
}

/**
 * The id is already base64url text. The rawId is an ArrayBuffer, which JSON.stringify would turn
 * into an empty object, so it has to be encoded.
 */
const serializeCredential = (credential: PublicKeyCredential) => ({
  id: credential.id,
  rawId: encodeBase64Url(credential.rawId),
  type: credential.type,
  authenticatorAttachment: credential.authenticatorAttachment,
  clientExtensionResults: credential.getClientExtensionResults(),
});

/** Serializes a passkey confirmation for the engine. */
export function serializeAssertion(answer: Credential | null) {
  const credential = requirePasskey(answer);
  // The cast is not checked at run time: the credential must come from navigator.credentials.get,
  // not from create. A null userHandle stays null in the result.
  const response = credential.response as AuthenticatorAssertionResponse;
  return {
    ...serializeCredential(credential),
    response: {
      clientDataJSON: encodeBase64Url(response.clientDataJSON),
      authenticatorData: encodeBase64Url(response.authenticatorData),
      signature: encodeBase64Url(response.signature),
      userHandle: response.userHandle && encodeBase64Url(response.userHandle),
    },
  };
}

/** Serializes a new passkey for the engine. */
export function serializeAttestation(answer: Credential | null) {
  const credential = requirePasskey(answer);
  // Needs the result of navigator.credentials.create. Where the browser has no getTransports, the
  // list of transports is empty.
  const response = credential.response as AuthenticatorAttestationResponse;
  return {
    ...serializeCredential(credential),
    response: {
      clientDataJSON: encodeBase64Url(response.clientDataJSON),
      attestationObject: encodeBase64Url(response.attestationObject),
      transports: response.getTransports?.() ?? [],
    },
  };
}

/**
 * An empty string is refused just like a missing id.
 */
export function requireChallengeId({ challengeId }: RawRecord): string {
  if (typeof challengeId === 'string' && challengeId !== '') return challengeId;
  throw new PasskeyError496('Passkey challenge id missing', 'invalid_challenge_id');
}

/**
 * Completes an error message with the cloud's host, where passkeys work, if this build has a
 * cloud.
 */
export function getCloudHostHint(): string {
  const [cloud] = cloudOrigins();
  return cloud ? ` or ${new URL(cloud).host}` : '';
}

const cancelled = [
  'passkey_cancelled',
  'Passkey confirmation was cancelled or biometrics are unavailable',
] as const;
/**
 * Keyed by the name of the browser's error.
 */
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

/** Maps all browser errors to the few codes that the screens know. */
export function toPasskeyError(error: unknown): PasskeyError496 {
  // Errors that already have a code, such as passkey_empty, keep it.
  if (error instanceof PasskeyError496) return error;
  // The truthiness check is for null, whose typeof is also "object". Values without a name give an
  // empty string, which has no entry in failures and so leads to webauthn_failed.
  const name = typeof error === 'object' && error && 'name' in error ? String(error.name) : '';
  const [code, message] = failures[name] ?? otherFailure;
  return new PasskeyError496(
    name === 'SecurityError' ? message + getCloudHostHint() : message,
    code,
  );
}
