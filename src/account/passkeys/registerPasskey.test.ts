// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';
import { createRequestCore } from '../../engine/client/requestCore';
import { stubFetch } from '../../engine/client/testing/stubFetch';
import { emitPageEvent } from '../../engine/pageEvents';
import { registerPasskey, rpIdMatchesHost } from './registerPasskey';

const client = createRequestCore(() => {});

/** Mocks the browser's passkey API with this response. */
function stubBrowser(answer: () => Promise<unknown>) {
  class Passkey {}
  vi.stubGlobal('PublicKeyCredential', Passkey);
  // Registration uses `create`, while `get` is there for confirmations.
  const credentials = { get: vi.fn(answer), create: vi.fn(answer) };
  vi.stubGlobal('navigator', { credentials });
  return { credentials, Passkey };
}

it('continues a cancelled registration without a new request until it expires', async () => {
  vi.useFakeTimers();
  stubBrowser(() => Promise.reject(new DOMException('', 'NotAllowedError')));
  // The timeout sets how long a cancelled registration can be continued, here one minute.
  const agreed = { body: { challengeId: 'c', options: { timeout: 60_000 } } };
  const sent = stubFetch(agreed, agreed);
  const register = (code: string) =>
    expect(registerPasskey(client, 'A', { code })).rejects.toMatchObject({
      code: 'passkey_cancelled',
    });
  await register('123456');
  vi.advanceTimersByTime(59_000);
  // This attempt continues the first one at 59 seconds. It is cancelled as well, and is kept again
  // with its old expiry.
  await register('123456');
  expect(sent).toHaveLength(1);
  vi.advanceTimersByTime(2000);
  // At 61 seconds the registration has expired, so the new code goes to the engine in a second
  // request.
  await register('654321');
  expect(sent.map(({ body }) => body)).toEqual([
    { label: 'A', code: '123456' },
    { label: 'A', code: '654321' },
  ]);
  // The next user must not continue the registration either.
  emitPageEvent('tolva:signed-out', { reason: 'signed-out' });
  stubFetch({ status: 403, body: { code: 'app_code_needed' } });
  const refusal = { code: 'app_code_needed' };
  // No code is given, so only a kept registration could have reached the prompt. The
  // `app_code_needed` error proves that none was left after the sign-out.
  await expect(registerPasskey(client, 'A')).rejects.toMatchObject(refusal);
  vi.useRealTimers();
});

it('creates no passkey for a domain that does not match the page', async () => {
  // The null answer is not reached, because both attempts stop at the domain check before the
  // prompt.
  stubBrowser(async () => null);
  const sent = stubFetch({ body: { challengeId: 'c', options: { rp: { id: 'tolva.test' } } } });
  const refusal = { code: 'passkey_origin_unsupported' };
  await expect(registerPasskey(client, 'A', { rpId: 'a.test' })).rejects.toMatchObject(refusal);
  // A mismatch with the caller's `rpId` is found without a request. The next attempt gives no
  // `rpId` and learns the domain `tolva.test` from the engine.
  expect(sent).toHaveLength(0);
  await expect(registerPasskey(client, 'A')).rejects.toMatchObject(refusal);
  const hosts = ['tolva.test', 'my.tolva.test', 'nottolva.test', ''];
  // The comparison ignores letter case and accepts the host itself or a name that ends in
  // `.tolva.test`.
  expect(hosts.map((host) => rpIdMatchesHost('Tolva.test', host))).toEqual([
    true,
    true,
    false,
    true,
  ]);
});
