/*
 * Checks which address hashes link to the passkey settings, what is left after removing that part,
 * and that a focus request is used up by the first read.
 */
import { expect, it } from 'vitest';
import {
  passkeySettingsTarget,
  requestPasskeyFocus,
  stripPasskeyHash,
  takePasskeyFocus,
} from './passkeyLink';

it.each([
  ['#s=security', true, ''],
  ['#a=1&s=passkeys&b', true, '#a=1&b'],
  ['#s=appearance', false, '#s=appearance'],
  ['#code=s=security1', false, '#code=s=security1'],
  ['', false, ''],
])('recognizes whether the address %s links to the passkey settings: %s', (hash, isLink, rest) => {
  // A part has to match as a whole, so `code=s=security1` is no link.
  expect(passkeySettingsTarget(hash) !== null).toBe(isLink);
  expect(stripPasskeyHash(hash)).toBe(rest);
});

it('focuses the passkey panel once per request', () => {
  requestPasskeyFocus();
  expect([takePasskeyFocus(), takePasskeyFocus()]).toEqual([true, false]);
});
