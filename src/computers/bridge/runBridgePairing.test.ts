// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { stubFetch } from '../../engine/client/testing/stubFetch';
import type { MacBridge } from './macBridge';
import { parseDeviceStart } from './pairingResponses';
import { runBridgePairing } from './runBridgePairing';

// The clock starts at 1,000,000, so the expected expiry times are exact numbers. The stubbed host
// makes cloud.example the known origin, and the stubbed `open` records the page instead of opening
// it.
beforeEach(() => {
  vi.useFakeTimers({ now: 1_000_000 });
  vi.stubEnv('VITE_TOLVA_CLOUD_HOST', 'cloud.example');
  vi.stubGlobal('open', vi.fn());
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.unstubAllEnvs();
});

const codes = { deviceCode: 'secret', userCode: 'abcd-1234' };

/**
 * The page built from the user code when the response names no page of a known origin.
 */
const ownPage = 'https://cloud.example/pair-mac?code=abcd-1234&from=tolva-app';

// Each row is laid over the valid codes. With no extras the lifetime is 600 seconds: 1,000,000 +
// 600,000 = 1,600,000. A lifetime of 3600 is capped at 900 and gives 1,900,000. The foreign host
// shares the beginning of the known one and must still be replaced.
it.each([
  [{}, { intervalMs: 2000, expiresAt: 1_600_000, verificationUrl: ownPage }],
  [
    { interval: 30, expires_in: 3600 },
    { intervalMs: 10_000, expiresAt: 1_900_000 },
  ],
  [
    { interval: 0.2, expires_in: 120 },
    { intervalMs: 200, expiresAt: 1_120_000 },
  ],
  [{ verification_uri: 'https://cloud.example.evil/pair-mac' }, { verificationUrl: ownPage }],
  [
    { verificationUrl: ' https://cloud.example/a ' },
    { verificationUrl: 'https://cloud.example/a' },
  ],
  [{ userCode: 'abcde12345' }, { error: 'bad_device_start' }],
  [{ ok: false, code: 'closed' }, { error: 'closed' }],
])('reads the pairing response %j as %j', (answer, start) => {
  expect(parseDeviceStart({ ...codes, ...answer })).toMatchObject(start);
});

/**
 * The empty bridge has no pairing methods, so these runs take the HTTP way and can be steered by
 * the stubbed answers.
 */
function pair(signal = new AbortController().signal) {
  const errors: string[] = [];
  const run = runBridgePairing({
    bridge: {} as MacBridge,
    purpose: 'connect',
    label: 'Study',
    disableStandaloneAutostart: true,
    signal,
    onCode: () => {},
    onError: (message) => errors.push(message),
  });
  return { run, errors };
}

it('keeps polling after a lost connection until the code is confirmed', async () => {
  const credential = { hostToken: 'tvh_1', device_id: 'm', label: 'Study', ws_url: 'wss://x' };
  // In order: the start, a lost connection, a token without the required prefix, and the
  // credential. The middle two must both count as pending.
  const sent = stubFetch(
    { body: codes },
    new Error('offline'),
    { body: { hostToken: 'foreign' } },
    { body: credential },
  );
  const { run } = pair();
  // Three polls at the default interval of 2000 ms.
  await vi.advanceTimersByTimeAsync(6000);
  expect(await run).toEqual({
    kind: 'token',
    payload: { hostToken: 'tvh_1', deviceId: 'm', label: 'Study', wsUrl: 'wss://x' },
  });
  expect(window.open).toHaveBeenCalledExactlyOnceWith(ownPage, '_blank', 'noopener,noreferrer');
  expect(sent).toHaveLength(4);
});

it.each([
  [
    'pairing codes are not available',
    [{ status: 404 }],
    /isn't issuing pairing codes yet.*cloud\.example\/pair-mac/,
  ],
  ['no connection', [new Error('offline')], /Couldn't start pairing/],
  [
    'the pairing is denied',
    [{ body: codes }, { status: 400, body: { error: 'access_denied' } }],
    /wasn't conf/,
  ],
  [
    'the pairing code has expired',
    [{ body: codes }, { status: 400, body: { error: 'expired_token' } }],
    /expired/,
  ],
  ['the pairing is never confirmed', [{ body: codes }, { status: 202 }], /expired/],
])('shows the right pairing error: %s', async (_, answers, message) => {
  stubFetch(...answers);
  const { run, errors } = pair();
  // Goes past the default lifetime of 600,000 ms, so that the unconfirmed pairing also reaches its
  // deadline.
  await vi.advanceTimersByTimeAsync(610_000);
  expect(await run).toBeNull();
  expect(errors).toEqual([expect.stringMatching(message)]);
});

it('removes a computer that was confirmed after pairing was cancelled', async () => {
  const stop = new AbortController();
  const sent = stubFetch({ body: codes }, { body: { hostToken: 'tvh_1', deviceId: 'm' } });
  // The queued answers are kept, because the next line replaces `fetch` with a wrapper around
  // them.
  const answer = window.fetch;
  vi.stubGlobal('fetch', (path: string, init: RequestInit) => {
    // Cancels while the poll is under way, so the credential arrives after the abort.
    if (path.endsWith('/device-poll')) stop.abort();
    return answer(path, init);
  });
  const { run, errors } = pair(stop.signal);
  await vi.advanceTimersByTimeAsync(2000);
  expect(await run).toBeNull();
  // Cancelling is the user's own choice and must not show an error.
  expect(errors).toEqual([]);
  expect(sent.at(-1)?.path).toBe('/api/cloud-auth/mac-bridge/devices/m/revoke');
});
