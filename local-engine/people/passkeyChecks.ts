import type { AuthenticationResponseJSON, RegistrationResponseJSON } from '@simplewebauthn/server';
import { Refusal } from '../base/http/refusal';
import { hashOf } from '../base/ids';
import type { Workspace } from '../context';
import { forgetSetup } from './authenticator';
import type { Place } from './passkeyPlace';
import { addPasskey, noteUse, type Passkey, validPasskeys } from './passkeys';
import { giveToken, takeToken } from './passkeyTokens';

/** It takes most of a second to load, and few need it. */
const webAuthn = () => import('@simplewebauthn/server');

const namesOf = (passkeys: Passkey[]) => passkeys.map(({ id, transports }) => ({ id, transports }));

const refused = () => new Refusal(403, 'passkey_refused', 'This passkey was not accepted.');

const bytesOf = (text: string) => Uint8Array.from(Buffer.from(text, 'base64url'));

export async function askForNewPasskey(w: Workspace, { rpId }: Place) {
  const { generateRegistrationOptions } = await webAuthn();
  const account = w.db.first<{ email: string | null }>(
    'SELECT email FROM accounts WHERE id = ?',
    w.accountId,
  );
  // The token is the challenge too, so that what comes back signed is good once and soon.
  const challengeId = giveToken(w, 'register');
  const options = await generateRegistrationOptions({
    rpName: 'Tolva',
    rpID: rpId,
    userName: account?.email ?? 'Tolva',
    userID: bytesOf(hashOf(w.accountId)),
    challenge: bytesOf(challengeId),
    excludeCredentials: namesOf(validPasskeys(w)),
    // Who signs in has not said who they are: the passkey must be found without its name.
    authenticatorSelection: { residentKey: 'required', userVerification: 'required' },
  });
  return { challengeId, options };
}

interface NewPasskey {
  label: string;
  challengeId: string;
  response: object;
}

export async function takeNewPasskey(w: Workspace, place: Place, answer: NewPasskey) {
  const { verifyRegistrationResponse } = await webAuthn();
  if (!takeToken(w, answer.challengeId, 'register')) throw refused();
  const { registrationInfo } = await verifyRegistrationResponse({
    response: answer.response as RegistrationResponseJSON,
    expectedChallenge: answer.challengeId,
    expectedOrigin: place.origins,
    expectedRPID: place.rpId,
  }).catch(() => {
    throw refused();
  });
  if (!registrationInfo) throw refused();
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
  forgetSetup(w);
}

const passkeysHere = (w: Workspace, { rpId }: Place) =>
  validPasskeys(w).filter((passkey) => passkey.rpId === rpId);

/** Without `known` the browser offers every passkey that it has for this place. */
export async function requestOptions(rpID: string, challengeId: string, known: Passkey[] = []) {
  const { generateAuthenticationOptions } = await webAuthn();
  return generateAuthenticationOptions({
    rpID,
    challenge: bytesOf(challengeId),
    allowCredentials: namesOf(known),
    userVerification: 'required',
  });
}

/** `purpose` names what the owner confirms; the answer is good for nothing else. */
export async function askForPasskey(w: Workspace, place: Place, purpose: string) {
  const known = passkeysHere(w, place);
  if (known.length === 0) {
    throw new Refusal(409, 'no_passkeys', `There is no passkey for ${place.rpId}.`);
  }
  const challengeId = giveToken(w, purpose);
  return { challengeId, options: await requestOptions(place.rpId, challengeId, known) };
}

interface Confirmation {
  purpose: string;
  challengeId: string;
  response: object;
}

/** `asker` is who was asked; a sign-in belongs to no account until the passkey has answered. */
export async function checkPasskey(
  w: Workspace,
  place: Place,
  answer: Confirmation,
  asker: Workspace = w,
) {
  const { verifyAuthenticationResponse } = await webAuthn();
  const response = answer.response as AuthenticationResponseJSON;
  const passkey = passkeysHere(w, place).find(({ id }) => id === response.id);
  if (!takeToken(asker, answer.challengeId, answer.purpose) || !passkey) throw refused();
  const { verified, authenticationInfo } = await verifyAuthenticationResponse({
    response,
    expectedChallenge: answer.challengeId,
    expectedOrigin: place.origins,
    expectedRPID: place.rpId,
    credential: { ...passkey, publicKey: bytesOf(passkey.publicKey) },
  }).catch(() => {
    throw refused();
  });
  if (!verified) throw refused();
  noteUse(w, passkey, authenticationInfo.newCounter);
}
