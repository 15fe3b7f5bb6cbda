import type { AuthenticationResponseJSON, RegistrationResponseJSON } from '@simplewebauthn/server';
import { ApiError } from '../base/http/apiError';
import { hashOf } from '../base/ids';
import type { Workspace } from '../context';
import { deletePendingAuthenticator } from './authenticator';
import type { PasskeySite } from './passkeySite';
import { addPasskey, type Passkey, recordPasskeyUse, validPasskeys } from './passkeys';
import { cancelRegistrations, consumeToken, issueToken, REGISTRATION } from './passkeyTokens';

/** The library takes most of a second to load, and few people need it. */
const loadWebAuthn = () => import('@simplewebauthn/server');

const describeCredentials = (passkeys: Passkey[]) =>
  passkeys.map(({ id, transports }) => ({ id, transports }));

const createRefusedError = () =>
  new ApiError(403, 'passkey_refused', 'This passkey was not accepted.');

const bytesOf = (text: string) => Uint8Array.from(Buffer.from(text, 'base64url'));

export async function startPasskeyRegistration(w: Workspace, { rpId }: PasskeySite) {
  const { generateRegistrationOptions } = await loadWebAuthn();
  const account = w.db.first<{ email: string | null }>(
    'SELECT email FROM accounts WHERE id = ?',
    w.accountId,
  );
  // The token is also the challenge, so that a signed response is valid only once and for a short
  // time.
  const challengeId = issueToken(w, REGISTRATION);
  const options = await generateRegistrationOptions({
    rpName: 'Tolva',
    rpID: rpId,
    userName: account?.email ?? 'Tolva',
    userID: bytesOf(hashOf(w.accountId)),
    challenge: bytesOf(challengeId),
    excludeCredentials: describeCredentials(validPasskeys(w)),
    // Signing in with a passkey starts without a user name, so the device must store the passkey
    // itself.
    authenticatorSelection: { residentKey: 'required', userVerification: 'required' },
  });
  return { challengeId, options };
}

interface NewPasskey {
  label: string;
  challengeId: string;
  response: object;
}

export async function finishPasskeyRegistration(
  w: Workspace,
  place: PasskeySite,
  answer: NewPasskey,
) {
  const { verifyRegistrationResponse } = await loadWebAuthn();
  if (!consumeToken(w, answer.challengeId, REGISTRATION)) throw createRefusedError();
  const { registrationInfo } = await verifyRegistrationResponse({
    response: answer.response as RegistrationResponseJSON,
    expectedChallenge: answer.challengeId,
    expectedOrigin: place.origins,
    expectedRPID: place.rpId,
  }).catch(() => {
    throw createRefusedError();
  });
  if (!registrationInfo) throw createRefusedError();
  const { credential, credentialBackedUp } = registrationInfo;
  addPasskey(w, credential.id, {
    label: answer.label,
    rpId: place.rpId,
    publicKey: Buffer.from(credential.publicKey).toString('base64url'),
    counter: credential.counter,
    transports: credential.transports ?? [],
    isBackedUp: credentialBackedUp,
    createdAt: w.clock.now(),
  });
  deletePendingAuthenticator(w);
  cancelRegistrations(w);
}

const passkeysOfSite = (w: Workspace, { rpId }: PasskeySite) =>
  validPasskeys(w).filter((passkey) => passkey.rpId === rpId);

/** Without `known` the browser offers all its passkeys for this site. */
export async function createPasskeyOptions(
  rpID: string,
  challengeId: string,
  known: Passkey[] = [],
) {
  const { generateAuthenticationOptions } = await loadWebAuthn();
  return generateAuthenticationOptions({
    rpID,
    challenge: bytesOf(challengeId),
    allowCredentials: describeCredentials(known),
    userVerification: 'required',
  });
}

/**
 * `purpose` names the action that the owner confirms. The response is valid for no other action.
 */
export async function startPasskeyCheck(w: Workspace, place: PasskeySite, purpose: string) {
  const known = passkeysOfSite(w, place);
  if (known.length === 0) {
    throw new ApiError(409, 'no_passkeys', `There is no passkey for ${place.rpId}.`);
  }
  const challengeId = issueToken(w, purpose);
  return { challengeId, options: await createPasskeyOptions(place.rpId, challengeId, known) };
}

interface Confirmation {
  purpose: string;
  challengeId: string;
  response: object;
}

/**
 * Checks the response of a passkey. `requester` is the workspace that started the check: at a
 * sign-in that is not yet the workspace of the account.
 */
export async function finishPasskeyCheck(
  w: Workspace,
  place: PasskeySite,
  answer: Confirmation,
  requester: Workspace = w,
) {
  const { verifyAuthenticationResponse } = await loadWebAuthn();
  const response = answer.response as AuthenticationResponseJSON;
  const passkey = passkeysOfSite(w, place).find(({ id }) => id === response.id);
  if (!consumeToken(requester, answer.challengeId, answer.purpose) || !passkey)
    throw createRefusedError();
  const { verified, authenticationInfo } = await verifyAuthenticationResponse({
    response,
    expectedChallenge: answer.challengeId,
    expectedOrigin: place.origins,
    expectedRPID: place.rpId,
    credential: { ...passkey, publicKey: bytesOf(passkey.publicKey) },
  }).catch(() => {
    throw createRefusedError();
  });
  if (!verified) throw createRefusedError();
  recordPasskeyUse(w, passkey, authenticationInfo.newCounter);
}
