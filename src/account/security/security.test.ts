/*
 * Covers the security settings from the link that opens them to the requests that change them. The
 * tests of links, offers and labels call plain functions. The setup and revocation tests send
 * requests through a real request core to a stubbed `fetch`, whose answers are consumed in the
 * order they are listed.
 */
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

// Vitest hoists this above the imports, so the code under test gets the mock as well and no
// passkey dialog is needed.
vi.mock('../passkeys/confirmWithPasskey');

// Only a whole `s=` parameter counts: `#code=s=security1` contains the text `s=security` inside
// another value and must stay untouched. Removing the parameter keeps its neighbours in order, and
// a hash with nothing left becomes empty, without a lone `#`.
it.each([
  ['#s=security', true, ''],
  ['#a=1&s=passkeys&b', true, '#a=1&b'],
  ['#s=appearance', false, '#s=appearance'],
  ['#code=s=security1', false, '#code=s=security1'],
  ['', false, ''],
])('recognizes whether the address %s links to the passkey settings: %s', (hash, isLink, rest) => {
  expect(passkeySettingsTarget(hash) !== null).toBe(isLink);
  expect(stripPasskeyHash(hash)).toBe(rest);
});

it('focuses the passkey panel once per request', () => {
  requestPasskeyFocus();
  // Array elements are evaluated from left to right, so the first call consumes the request and
  // the second finds none.
  expect([takePasskeyFocus(), takePasskeyFocus()]).toEqual([true, false]);
});

it('offers a passkey only if none exists, passkeys are supported and it was not dismissed', () => {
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
])(
  'names a passkey created with the browser %s and %i touch points %s',
  (userAgent, maxTouchPoints, label) => {
    expect(passkeyDeviceLabel({ userAgent, maxTouchPoints })).toBe(label);
  },
);

it('rejects an authenticator setup without an `otpauth` link', async () => {
  // The two answers also cover both spellings of the field. The second is refused for its scheme,
  // although it carries a secret too.
  stubFetch(
    { body: { otpauth_uri: 'otpauth://totp/Tolva:a?secret=A' } },
    { body: { otpauthUri: 'https://elsewhere.test/?secret=A' } },
  );
  const client = createRequestCore(() => {});
  expect(await setupTotp(client)).toBe('otpauth://totp/Tolva:a?secret=A');
  await expect(setupTotp(client)).rejects.toMatchObject({ code: 'totp_setup_invalid' });
});

it('removes a passkey with a code, or with a passkey confirmation if the engine requires it', async () => {
  vi.mocked(confirmWithPasskey).mockResolvedValue({ stepUpToken: 't' });
  const refused = { status: 403, body: { code: 'step_up_needed' } };
  // Three answers serve two calls: the revocation with a code takes the first, the one without a
  // code is refused and then repeated with a grant.
  const sent = stubFetch({ body: { ok: true } }, refused, { body: { ok: true } });
  const client = createRequestCore(() => {});
  await revokePasskey(client, 'k', '123456');
  await revokePasskey(client, 'k');
  // The digest covers the action and its context, so both must equal what `revokePasskey` passes
  // on.
  const digest = stepUpActionDigest('revoke_passkey', { passkeyId: 'k' });
  expect(sent.map(({ body }) => body)).toEqual([
    { code: '123456' },
    {},
    { stepUpGrant: { token: 't', digest } },
  ]);
});
