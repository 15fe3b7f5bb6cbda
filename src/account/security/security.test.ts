import { expect, it, vi } from 'vitest';
import { createRequestCore } from '../../engine/client/requestCore';
import { stubFetch } from '../../engine/client/testing/stubFetch';
import { confirmWithPasskey } from '../passkeys/confirmWithPasskey';
import { stepUpActionDigest } from '../passkeys/stepUp';
import {
  passkeySettingsTarget,
  requestPasskeyFocus,
  stripPasskeyHash,
  takePasskeyFocus,
} from './passkeyLink';
import { passkeyDeviceLabel, shouldOfferPasskey } from './passkeyOfferRules';
import { revokePasskey, setupTotp } from './securityApi';

vi.mock('../passkeys/confirmWithPasskey');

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

it.each([
  ['Mozilla/5.0 (iPhone; CPU iPhone OS 18_0 like Mac OS X)', 5, 'iPhone · Face ID'],
  ['Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7)', 5, 'iPad · Face ID / Touch ID'],
  ['Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7)', 0, 'Mac · Touch ID'],
  ['Mozilla/5.0 (Linux; Android 16)', 5, 'Android · Passkey'],
  ['Mozilla/5.0 (Windows NT 10.0; Win64; x64)', 10, 'Windows · Windows Hello'],
  ['Mozilla/5.0 (X11; Linux x86_64)', 0, 'Tolva · Passkey'],
])('calls the passkey of %s with %i fingers: %s', (userAgent, maxTouchPoints, label) => {
  expect(passkeyDeviceLabel({ userAgent, maxTouchPoints })).toBe(label);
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

it('changes the passkeys with another proof where the engine asks for one', async () => {
  vi.mocked(confirmWithPasskey).mockResolvedValue({ stepUpToken: 't' });
  const refused = { status: 403, body: { code: 'step_up_needed' } };
  const sent = stubFetch({ body: { ok: true } }, refused, { body: { ok: true } });
  const client = createRequestCore(() => {});
  await revokePasskey(client, 'k', '123456');
  await revokePasskey(client, 'k');
  const digest = stepUpActionDigest('revoke_passkey', { passkeyId: 'k' });
  expect(sent.map(({ body }) => body)).toEqual([
    { code: '123456' },
    {},
    { stepUpGrant: { token: 't', digest } },
  ]);
});
