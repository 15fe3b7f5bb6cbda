import { expect, it } from 'vitest';
import { createRequestCore } from '../../engine/client/core';
import { stubFetch } from '../../engine/client/testing/stubFetch';
import {
  passkeySettingsTarget,
  requestPasskeyFocus,
  stripPasskeyHash,
  takePasskeyFocus,
} from './passkeyLink';
import { shouldOfferPasskey } from './passkeyOffer';
import { setupTotp } from './securityCalls';

it.each([
  ['#s=security', true, ''],
  ['#a=1&s=passkeys&b', true, '#a=1&b'],
  ['#s=appearance', false, '#s=appearance'],
  ['#code=s=security1', false, '#code=s=security1'],
  ['', false, ''],
])('the address %s leads to the passkeys: %s', (hash, isLink, rest) => {
  expect(passkeySettingsTarget(hash) !== null).toBe(isLink);
  expect(stripPasskeyHash(hash)).toBe(rest);
});

it('brings the panel into view once for each wish', () => {
  requestPasskeyFocus();
  expect([takePasskeyFocus(), takePasskeyFocus()]).toEqual([true, false]);
});

it('offers a passkey only where one is missing, possible, and not refused', () => {
  const facts = { activeCount: 0, serverSupported: true, environmentSupported: true, memory: null };
  const cases = [
    {},
    { activeCount: 1 },
    { serverSupported: false },
    { environmentSupported: false },
    { memory: 'dismissed' },
    { memory: 'anything' },
  ];
  expect(cases.map((change) => shouldOfferPasskey({ ...facts, ...change }))).toEqual([
    true,
    false,
    false,
    false,
    false,
    false,
  ]);
});

it('shows nothing to scan that is no link for an authenticator app', async () => {
  stubFetch(
    { body: { otpauth_uri: 'otpauth://totp/Tolva:a?secret=A' } },
    { body: { otpauthUri: 'https://elsewhere.test/?secret=A' } },
  );
  const client = createRequestCore(() => {});
  expect(await setupTotp(client)).toBe('otpauth://totp/Tolva:a?secret=A');
  await expect(setupTotp(client)).rejects.toMatchObject({ code: 'totp_setup_invalid' });
});
