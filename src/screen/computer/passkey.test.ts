/*
 * Checks which sign-in addresses count as a passkey prompt, and whose. The null rows guard the
 * edges of the match: a password step, a longer host that begins with the expected one, a path
 * word that merely begins with 'fido', and text that is no address.
 */
import { expect, it } from 'vitest';
import { passkeyChallengeKind } from './passkey';

it.each([
  ['https://accounts.google.com/v3/signin/challenge/pk?x=1', 'google'],
  ['https://accounts.google.com/signin/v2/challenge/sk/presend', 'google'],
  ['https://accounts.google.com/v3/signin/challenge/pwd', null],
  ['https://accounts.google.com.evil.org/v3/signin/challenge/pk', null],
  ['https://login.microsoftonline.com/common/fido/get', 'microsoft'],
  ['https://login.live.com/contoso.org/Passkey', 'microsoft'],
  ['https://login.microsoftonline.com/common/fidonet', null],
  ['not an address', null],
])('detects whose passkey prompt %s is: %s', (address, kind) => {
  expect(passkeyChallengeKind(address)).toBe(kind);
});
