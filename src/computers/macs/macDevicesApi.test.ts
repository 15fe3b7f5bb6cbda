// @vitest-environment jsdom
import { renderHook, waitFor } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { stubFetch } from '../../engine/client/testing/stubFetch';
import { emitPageEvent } from '../../engine/pageEvents';
import {
  bestMac,
  fetchConnectedMacs,
  getSurfaceGate,
  latestAccountMac,
  loadConnectedMacs,
  type MacDevice,
  macStatusText,
  normalizeMacDevice,
  parseMacList,
  parseSurfaceGate,
  revokeMacDevice,
  setSurfaceGate,
  useConnectedMacs,
} from './macDevicesApi';

// Only Date is faked. Timers stay real, so waitFor keeps working while a test moves the clock past
// the cache time.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'] }));
afterEach(() => void vi.useRealTimers());

/**
 * Supplies a valid id, so that a test needs to name only the fields it is about. The cast hides
 * null, which normalizeMacDevice returns for a refused entry.
 */
const mac = (fields: object) => normalizeMacDevice({ deviceId: 'm', ...fields }) as MacDevice;

// Seven entries are dropped before the limit counts: the second "a", the platform "Darwin" with a
// capital letter, both revoked ones, the id with a slash, and "g", whose deviceId exists but is
// null and therefore hides the id. That leaves "a" and five more, of which "l" is over the limit
// of five.
it('lists the first five linked Macs, without duplicates and revoked ones', () => {
  const entries = [
    { id: 'a', name: ' Study ' },
    { id: 'a', name: 'Again' },
    { id: 'b', platform: 'Darwin' },
    { id: 'c', revoked_at: '2026-01-01' },
    { id: 'd', revoked: 1 },
    { id: 'e/f' },
    { deviceId: null, id: 'g' },
    ...['h', 'i', 'j', 'k', 'l'].map((id) => ({ id, platform: 'macos' })),
  ];
  expect(
    parseMacList({ devices: entries }).map(({ deviceId, label }) => [deviceId, label]),
  ).toEqual([['a', 'Study'], ...['h', 'i', 'j', 'k'].map((id) => [id, 'Mac'])]);
});

// Numbers below 1e12 are taken as seconds, so 1,790,000,000 is multiplied by 1000, while the next
// row is already in milliseconds. A sleep lag has to be above 0 and at most 600, otherwise the
// default of 25 applies. Permissions in tcc are ignored without tccValid. The view flag is true if
// either the field or the capability says so, but "yes" is not an accepted flag.
it.each([
  [{ last_seen_at: 1_790_000_000 }, { lastSeenAt: 1_790_000_000_000 }],
  [{ lastSeenAt: 1_790_000_000_000 }, { lastSeenAt: 1_790_000_000_000 }],
  [{ lastSeenAt: '2026-01-02T03:04:05Z' }, { lastSeenAt: Date.UTC(2026, 0, 2, 3, 4, 5) }],
  [{ sleep_detect_lag_sec: 900 }, { sleepDetectLagSec: 25 }],
  [{ sleep_detect_lag_sec: 0 }, { sleepDetectLagSec: 25 }],
  [{ sleep_detect_lag_sec: 'soon' }, { sleepDetectLagSec: 25 }],
  [{ sleep_detect_lag_sec: '45' }, { sleepDetectLagSec: 45 }],
  [{ tcc: { accessibility: true } }, { tcc: { accessibility: false, screenRecording: false } }],
  [
    { tcc_valid: 'true', tcc: { screen_recording: 1 } },
    { tcc: { accessibility: false, screenRecording: true } },
  ],
  [
    { view: false, capabilities: { view: true, control: 'yes' } },
    { viewEnabled: true, controlEnabled: false },
  ],
])('reads the device data %j', (sent, read) => {
  expect(mac(sent)).toMatchObject(read);
});

it('shows when a Mac was last seen, and prefers one that is ready', () => {
  const lastSeenAt = new Date(2026, 4, 7, 8, 5).getTime();
  const away = mac({ lastSeenAt });
  const paused = mac({ online: true, paused: true, lastSeenAt });
  // One millisecond older than the paused Mac, so the two choices below differ: bestMac ranks
  // online above paused whatever the time, while latestAccountMac treats both as online and takes
  // the later one.
  const ready = mac({ online: true, lastSeenAt: lastSeenAt - 1 });
  expect([away, mac({}), paused, ready].map(macStatusText)).toEqual([
    expect.stringMatching(/^Offline · last seen May 7, 08:05\sAM$/),
    'Offline',
    'Paused',
    'Online',
  ]);
  expect(bestMac([away, paused, ready])).toBe(ready);
  expect(latestAccountMac([away, paused, ready])).toBe(paused);
  expect(bestMac([])).toBeNull();
});

const none = { computers: [], error: null };
// The number is how many requests are expected. Only 404, 405 and 501 lead on to the older
// service, so a 500 or a lost connection ends the search after one request. The empty 403 body has
// no code, which leaves "HTTP 403" as the error.
it.each([
  ['the device service', [{ body: { devices: [{ id: 'a' }] } }], 1, { source: 'tenant' }],
  [
    'an error of the device service',
    [{ status: 500, body: { code: 'db.down' } }],
    1,
    { ...none, source: 'tenant', error: 'db.down' },
  ],
  [
    'an error of the older service',
    [{ status: 404 }, { status: 403, body: '' }],
    2,
    { ...none, source: 'auth-seam', error: 'HTTP 403' },
  ],
  ['no service available', [{ status: 501 }], 2, { ...none, source: 'unavailable' }],
  ['no connection', [new TypeError('gone')], 1, { source: 'unavailable', error: 'network' }],
])(
  'reports the source of the list of Macs, or the error: %s',
  async (_, answers, requests, result) => {
    const sent = stubFetch(...answers);
    expect(await fetchConnectedMacs()).toMatchObject(result);
    expect(sent).toHaveLength(requests);
  },
);

it('shares one request between all screens, and reloads an old list or on demand', async () => {
  const sent = stubFetch({ body: [{ id: 'a' }] });
  const screens = [renderHook(() => useConnectedMacs()), renderHook(() => useConnectedMacs())];
  // A disabled hook must not start a request of its own.
  const asleep = renderHook(() => useConnectedMacs(false));
  for (const { result } of screens) {
    await waitFor(() => expect(result.current.list?.computers).toHaveLength(1));
  }
  expect(sent).toHaveLength(1);
  // Two forced loads at once still make one request, because force skips the cached list but not a
  // request that is already running.
  await Promise.all([loadConnectedMacs(true), screens[0]?.result.current.reload()]);
  expect(sent).toHaveLength(2);
  await loadConnectedMacs();
  expect(sent).toHaveLength(2);
  // One millisecond past the cache time of 10,000, so the next load without force has to fetch
  // again.
  vi.setSystemTime(Date.now() + 10_001);
  await loadConnectedMacs();
  expect(sent).toHaveLength(3);
  for (const { unmount } of [...screens, asleep]) unmount();
});

it('does not show the Macs of the previous user after a sign-out', async () => {
  stubFetch({ body: [{ id: 'a' }] }, { body: [{ id: 'a' }] }, { body: [{ id: 'b' }] });
  // Forced, because the shared list outlives a single test and could otherwise be returned from
  // the cache.
  await loadConnectedMacs(true);
  // This request is still running when the next user signs in.
  const late = loadConnectedMacs(true);
  // Clears both the list and the pending request, so the next load starts a third request instead
  // of joining the late one.
  emitPageEvent('tolva:signed-out', { reason: 'signed-out' });
  const { computers } = await loadConnectedMacs();
  await late;
  expect(computers).toMatchObject([{ deviceId: 'b' }]);
  // Read from the cache after the late response has arrived, which shows that it did not overwrite
  // the new user's list.
  expect(await loadConnectedMacs()).toMatchObject({ computers });
});

it('disconnects a Mac by its id, and rejects an invalid id', async () => {
  const sent = stubFetch({}, { status: 409, body: { error: 'in use' } }, new TypeError('gone'));
  // The first id contains slashes and the second is a path step of its own. Both are refused
  // before anything is sent.
  for (const id of ['a/../b', '..']) {
    expect(await revokeMacDevice(id)).toEqual({ ok: false, error: 'bad_device_id' });
  }
  expect(sent).toHaveLength(0);
  expect(await revokeMacDevice('a:1')).toEqual({ ok: true, error: null });
  expect(sent[0]).toMatchObject({
    path: '/api/cloud-auth/mac-bridge/devices/a%3A1/revoke',
    body: { reason: 'user_disconnect' },
  });
  // This body has no code, so the text in its error field is used. Spaces are allowed in it.
  expect((await revokeMacDevice('a')).error).toBe('in use');
  expect((await revokeMacDevice('a')).error).toBe('network');
});

// The 405 belongs to the choice of "chat", which is sent as "cloud_browser" and without the device
// id. A missing endpoint is pending and has no error, while a 500 is a real failure.
it('marks the surface gate as pending only if the engine does not support it yet', async () => {
  const sent = stubFetch({}, { status: 405 }, { status: 500 }, new TypeError('gone'));
  const choose = (surface: string) => setSurfaceGate({ botId: 'b', surface, deviceId: 'a' });
  expect(await choose('mac')).toEqual({ ok: true, pending: false, error: null });
  expect(await choose('chat')).toEqual({ ok: false, pending: true, error: null });
  expect(await choose('mac')).toEqual({ ok: false, pending: false, error: 'HTTP 500' });
  expect(await choose('mac')).toEqual({ ok: false, pending: false, error: 'network' });
  expect(sent.slice(0, 2).map(({ body }) => body)).toEqual([
    { botId: 'b', surface: 'mac', deviceId: 'a' },
    { botId: 'b', surface: 'cloud_browser' },
  ]);
});

// The fifth row matters most: once surfaceGates is an object, a bot that is not in it has no gate,
// and the surface beside it is not used instead. A gate may also be just the name of its surface,
// but a response that is only a string gives nothing. An unknown surface and an invalid device id
// become null separately.
it.each([
  [{ gate: { surface: 'mac', device_id: 'a' } }, 'mac', 'a'],
  [{ surfaceGate: { surface: 'moon', deviceId: 'a/b' } }, null, null],
  [{ surface: 'cloud_browser' }, 'cloud_browser', null],
  [{ surfaceGates: { bot: 'mac' } }, 'mac', null],
  [{ surfaceGates: { other: 'mac' }, surface: 'mac' }, null, null],
  [{ surfaceGates: [{ botId: 'other' }, { bot_id: 'bot', surface: 'mac' }] }, 'mac', null],
  ['mac', null, null],
])('finds the surface gate of a bot in %j', (body, surface, deviceId) => {
  expect(parseSurfaceGate(body, 'bot')).toEqual({ surface, deviceId });
});

// The body names a surface, but with status 403 it is not read, so the bot appears to have no
// gate.
it('ignores the surface gate in a refused response', async () => {
  stubFetch({ status: 403, body: { surface: 'mac' } });
  expect(await getSurfaceGate('bot')).toEqual({ surface: null, deviceId: null });
});
