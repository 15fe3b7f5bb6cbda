/*
 * Runs the authenticator setup and the passkey revocation against a stubbed `fetch` and compares
 * results, error codes and sent bodies. Only the passkey confirmation is mocked, so the retry
 * after a refusal runs for real.
 */
import { expect, it, vi } from 'vitest';
import { createRequestCore } from '../../engine/client/requestCore';
import { stubFetch } from '../../engine/client/testing/stubFetch';
import { confirmWithPasskey } from '../passkeys/confirmWithPasskey';
import { stepUpActionDigest } from '../passkeys/stepUp';
import { revokePasskey, setupTotp } from './securityApi';

vi.mock('../passkeys/confirmWithPasskey');

it('rejects an authenticator setup without an `otpauth` link', async () => {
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
  // This code in a 403 answer is what makes the call ask for a passkey confirmation and try again.
  const refused = { status: 403, body: { code: 'step_up_needed' } };
  const sent = stubFetch({ body: { ok: true } }, refused, { body: { ok: true } });
  const client = createRequestCore(() => {});
  await revokePasskey(client, 'k', '123456');
  await revokePasskey(client, 'k');
  const digest = stepUpActionDigest('revoke_passkey', { passkeyId: 'k' });
  // The empty second body is the attempt without any proof; the third repeats it with the token
  // from the mock.
  expect(sent.map(({ body }) => body)).toEqual([
    { code: '123456' },
    {},
    { stepUpGrant: { token: 't', digest } },
  ]);
});
