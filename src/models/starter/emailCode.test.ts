// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { stubFetch } from '../../engine/client/testing/stubFetch';
import {
  completeStarterEmailCode,
  isEmailCode,
  normalizeEmail,
  startStarterEmailCode,
  verifyEmailCode,
} from './emailCode';

const account = { tier: 'free_account', limit: 100 };

// The local part keeps its capitals, while the domain is lowercased. The rejected rows cover a
// domain without a dot, a label starting with a hyphen, an empty label, quotes, a second `@`, and
// a name one character over the limit of 64.
it.each([
  [' Ada.L@Example.COM ', 'Ada.L@example.com'],
  ['ada@example', null],
  ['ada@-example.com', null],
  ['ada@example..com', null],
  ['"ada"@example.com', null],
  ['a@b@example.com', null],
  [`${'a'.repeat(65)}@example.com`, null],
])('normalizes the email address %s', (text, expected) => {
  expect(normalizeEmail(text)).toBe(expected);
});

it('rejects invalid input before sending, and reports failures by their codes', async () => {
  expect(['123', '12345', '12345678', '123456789', '12a4'].map(isEmailCode)).toEqual([
    false,
    true,
    true,
    false,
    false,
  ]);
  const sent = stubFetch({ status: 400, body: { errorKey: 'disposable_email', error: 'No' } });
  await expect(startStarterEmailCode('ada')).rejects.toMatchObject({ code: 'invalid_email' });
  // The list of requests is still empty, so the bad address was refused before anything was sent.
  expect(sent).toEqual([]);
  await expect(startStarterEmailCode('a@b.de')).rejects.toMatchObject({
    name: 'EngineError',
    code: 'disposable_email',
    message: 'No',
    status: 400,
  });
  // A successful status is not enough: without a usable `flowId` the second step could not be
  // made.
  stubFetch({ body: { flowId: ' ' } });
  await expect(startStarterEmailCode('a@b.de')).rejects.toMatchObject({
    code: 'starter_auth_start_failed',
  });
  // These answers carry no code, so the status alone decides. 500 has no mapping and yields the
  // fallback of the caller.
  for (const [status, code] of [
    [401, 'email_code_wrong'],
    [429, 'sign_in_too_many'],
    [500, 'email_verify_failed'],
  ] as const) {
    stubFetch({ status });
    await expect(verifyEmailCode('a@b.de', '1234')).rejects.toMatchObject({
      code,
    });
  }
  // A fetch that rejects has no HTTP status, hence the 0.
  stubFetch(new TypeError('offline'));
  await expect(completeStarterEmailCode('flow', '1234')).rejects.toMatchObject({
    code: 'starter_unreachable',
    status: 0,
  });
  stubFetch({ body: { status: account } });
  const done = await completeStarterEmailCode('flow', '1234');
  expect(done).toMatchObject({ available: true, tier: 'free_account' });
});
