// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';
import { createRequestCore } from '../../engine/client/requestCore';
import { stubFetch, stubHangingFetch } from '../../engine/client/testing/stubFetch';
import { listPasskeys } from './listPasskeys';

const client = createRequestCore(() => {});

// In the first row the status is 200, and `ok: false` in the body alone makes it a failure. In the
// second, `code` takes precedence over `error`.
it.each([
  [{ status: 200, body: { ok: false, error: 'locked' } }, 'locked'],
  [{ status: 403, body: { code: 'refused', error: 'No.' } }, 'refused'],
  [{ status: 500, body: '<html>' }, 'http_500'],
  [new Error('cut'), 'passkey_unavailable'],
])('converts a failed response to an error code: %j', async (answer, code) => {
  stubFetch(answer);
  await expect(listPasskeys(client)).rejects.toMatchObject({ name: 'PasskeyError496', code });
});

it('times out after ten seconds without a response', async () => {
  vi.useFakeTimers();
  stubHangingFetch();
  // The expectation is attached before the clock moves, so the rejection already has a handler
  // when it happens.
  const request = expect(listPasskeys(client)).rejects.toMatchObject({ code: 'passkey_timeout' });
  await vi.advanceTimersByTimeAsync(10_000);
  await request;
  vi.useRealTimers();
});
