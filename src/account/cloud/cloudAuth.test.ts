// @vitest-environment jsdom
import { describe, expect, it } from 'vitest';
import { stubFetch } from '../../engine/client/testing/stubFetch';
import {
  cloudAuthErrorFrom,
  ensureCloudAccess,
  redeemCloudInvite,
  startCloudEmailSignIn,
  verifyCloudEmailCode,
} from './cloudAuth';

const email = 'ada@example.org';

// The rows follow the order in cloudAuthErrorFrom. A string in the body goes through the alias
// table first, and one without an alias, such as rate_limited, is kept even though 429 has its own
// entry. Only a body without a code falls back to the status table; 500 has no entry there, so the
// passed fallback comes out.
it.each([
  [403, {}, 'invite_code_required'],
  [403, { code: 'invite_code_expired' }, 'invite_code_invalid'],
  [401, { error: 'invalid_or_expired_otp' }, 'code_wrong'],
  [401, {}, 'code_wrong'],
  [429, {}, 'too_many'],
  [429, { code: 'rate_limited' }, 'rate_limited'],
  [500, {}, 'fallback'],
])('converts the status %i with the body %j to an error code', (status, body, code) => {
  expect(cloudAuthErrorFrom(status, body, 'fallback')).toMatchObject({ code, status });
});

describe('starting the e-mail sign-in', () => {
  it('sends the invite code in upper case with the CSRF header', async () => {
    // The spaces around the id show that it is trimmed before its format is checked, and 'log' is
    // the one value of sentBy that sets isInLog.
    const sent = stubFetch({ body: { challengeId: ' chal-1 ', sentBy: 'log' } });
    const challenge = await startCloudEmailSignIn(` ${email} `, ' tolva-ab12-cd34 ');
    expect(challenge).toEqual({ challengeId: 'chal-1', isInLog: true });
    expect(sent[0]?.body).toEqual({ email, inviteCode: 'TOLVA-AB12-CD34' });
    expect(sent[0]?.headers.get('x-tolva-csrf')).toBe('1');
  });

  // Each row misses a rule narrowly. After the prefix, AB12-CD has 7 characters where 8 are
  // needed; since that address is invalid too, the row also fixes that the invite is checked
  // first. The second address has 243 + 12 = 255 characters, one over the limit of 254. The third
  // has no dot after the @.
  it.each([
    ['no address', 'tolva-ab12-cd', 'invite_format'],
    [`${'a'.repeat(243)}@example.org`, '', 'invalid_email'],
    ['ada@example', '', 'invalid_email'],
  ])(
    'sends no request for the address "%s" with the invite "%s"',
    async (address, invite, code) => {
      const sent = stubFetch({});
      await expect(startCloudEmailSignIn(address, invite)).rejects.toMatchObject({ code });
      expect(sent).toHaveLength(0);
    },
  );

  it('fails if the response has no valid challenge id', async () => {
    stubFetch({ body: { challengeId: 'abc' } });
    // An id of three characters is below the minimum of four. The status stays 200 because a
    // response did arrive, unlike the errors thrown before a request.
    const refused = { code: 'start_failed', status: 200 };
    await expect(startCloudEmailSignIn(email)).rejects.toMatchObject(refused);
  });
});

it('sends only a six-digit code', async () => {
  const sent = stubFetch({ body: { status: 'second_factor_pending', challengeId: 'app' } });
  for (const code of ['12345', '1234567']) {
    // Matching on the message works because an error without a status uses its code as the
    // message; with a status it would read "HTTP" and the number.
    await expect(verifyCloudEmailCode('chal', email, code)).rejects.toThrow('invalid_code');
  }
  expect(sent).toHaveLength(0);
  expect(await verifyCloudEmailCode('chal', email, ' 123456 ')).toBe('app');
  expect(sent[0]?.body).toMatchObject({ code: '123456' });
});

it('reports any conflict while redeeming an invite as an invite that is already used', async () => {
  // Without the catch in redeemCloudInvite the code would stay 'conflict', as it has no alias. The
  // status 409 alone decides.
  stubFetch({ status: 409, body: { code: 'conflict' } });
  const refused = { code: 'invite_already_redeemed', status: 409 };
  await expect(redeemCloudInvite('TOLVA-AB12-CD34')).rejects.toMatchObject(refused);
});

describe('checking access after the sign-in', () => {
  const invite = 'TOLVA-AB12-CD34';
  const admitted = { body: { authenticated: true, inviteEntitled: true } };
  const proven = { body: { authenticated: true } };
  const away = { status: 503 };

  // The last number counts requests: one session check for an admitted account, a second check
  // after a failed one, or a check followed by the redeeming call.
  it.each([
    ['to an admitted account, without using the invite', [admitted], invite, 1],
    ['on the second attempt after a network error', [away, admitted], '', 2],
    ['with a valid invite', [proven, {}], invite, 2],
  ])('grants access %s', async (_, answers, code, calls) => {
    const sent = stubFetch(...answers);
    await ensureCloudAccess(code);
    expect(sent).toHaveLength(calls);
  });

  it.each([
    ['network', [away]],
    ['invite_code_required', [proven]],
    ['invite_revoked', [{ body: { authenticated: true, inviteRevoked: true } }]],
  ])('denies access with the error %s', async (code, answers) => {
    stubFetch(...answers);
    await expect(ensureCloudAccess('')).rejects.toMatchObject({ code });
  });
});
