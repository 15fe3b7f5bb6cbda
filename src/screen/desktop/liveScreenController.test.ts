/*
 * Runs the live screen controller against a fake gateway, a fake clock and fake connections, then
 * checks the gateway's response mapping, the keysym table and the lease time format. Each opened
 * connection is recorded in `lines` in the order of opening. A test plays the remote side by
 * calling `onReady` or `onClose` on such an entry, and moves time by assigning `now`. The
 * connection does not become ready by itself, so the controller stays in its connecting step until
 * the test says otherwise.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import {
  createLiveScreenGateway,
  LiveScreenApiError,
  type LiveScreenGateway,
} from '../../engine/endpoints/liveScreen';
import type { TransportEvents, TransportOptions } from '../vnc/screenTransport';
import { keysymFor } from '../vnc/vncKeyboard';
import { createLiveScreen } from './liveScreenController';
import { formatLeaseTtl } from './liveScreenStatusText';

const free = { owner: 'agent', agentState: 'active', expiresAt: null } as const;
/**
 * Valid while the fake clock is below 1000. The clock starts at 0, so tests that do not move it
 * have a usable lease.
 */
const lease = { leaseId: 'l', fencingToken: 'f', expiresAt: 1000 };
const refusal = (code: string) => new LiveScreenApiError(code, 409);

let now: number;
/**
 * The entries combine what the controller passed in with what it did to the connection later, so
 * both can be checked.
 */
let lines: (TransportOptions & TransportEvents & { isInputOn: boolean; isOpen: boolean })[];
let gateway: { [Name in keyof LiveScreenGateway]: ReturnType<typeof vi.fn> };

beforeEach(() => {
  now = 0;
  lines = [];
  // `heartbeat` reads `now` at the time of the call, so a renewal extends the lease from the
  // current fake time.
  gateway = {
    status: vi.fn(async () => ({ isReady: true, lease: free, reason: null })),
    connect: vi.fn(async () => ({ path: '/p', wsTicket: null })),
    acquireLease: vi.fn(async () => lease),
    heartbeat: vi.fn(async () => ({ ...lease, expiresAt: now + 1000 })),
    releaseLease: vi.fn(async () => {}),
  };
});

function start() {
  const screen = createLiveScreen({
    session: 's',
    gateway: gateway as unknown as LiveScreenGateway,
    now: () => now,
    isLocalHost: () => true,
    openTransport(options, events) {
      // The transport methods below change this same object, so `lines` shows the current state
      // and not a snapshot from the opening.
      const line = { ...options, ...events, isInputOn: false, isOpen: true };
      lines.push(line);
      return {
        setInputEnabled: (isOn) => {
          line.isInputOn = isOn;
        },
        sendKey: () => {},
        setZoom: () => {},
        clearFrame: () => {},
        disconnect: () => {
          line.isOpen = false;
        },
      };
    },
  });
  // An empty object is enough, because the controller checks the target for null and otherwise
  // just hands it to the transport.
  screen.setTarget({} as HTMLElement);
  return screen;
}

/**
 * Entry 0 is the viewing connection and entry 1 the controlling one. When the lease is refused,
 * entry 1 does not exist and the optional call does nothing, so the screen is still watching.
 */
async function control() {
  const screen = start();
  await screen.open();
  lines[0]?.onReady();
  await screen.takeControl();
  lines[1]?.onReady();
  return screen;
}

test('watches the screen, takes control with a lease and hands control back', async () => {
  const screen = await control();
  expect(screen.get()).toMatchObject({ phase: 'controlled', inputEnabled: true });
  // The viewing connection was closed before the controlling one took its place.
  expect(lines.map(({ isOpen, isInputOn }) => [isOpen, isInputOn])).toEqual([
    [false, false],
    [true, true],
  ]);
  await screen.handBack();
  expect(gateway.releaseLease).toHaveBeenCalledWith('s', lease);
  // `handBack` waits for the reopening, so the third connection already exists here.
  lines[2]?.onReady();
  expect(screen.get()).toMatchObject({ phase: 'watching', canHandBack: false, lease: free });
});

test.each([
  ['revoked', 4001],
  ['expired', 4002],
  ['disconnect', 1006],
])('blocks the screen when the connection is lost: %s', async (stopReason, code) => {
  const screen = await control();
  lines[1]?.onClose({ expected: false, code });
  // The lease is kept after the loss, so it can still be handed back, and the bots are shown as
  // paused.
  expect(screen.get()).toMatchObject({
    phase: 'blocked',
    stopReason,
    inputEnabled: false,
    canHandBack: true,
    lease: { owner: 'paused' },
  });
  expect(lines[1]).toMatchObject({ isOpen: false, isInputOn: false });
  // A third entry would mean that the controller had reconnected by itself.
  expect(lines).toHaveLength(2);
});

test.each([
  ['lease_expired', 'expired'],
  ['lease_revoked', 'revoked'],
  ['network', 'disconnect'],
])('blocks the screen when renewing the lease fails: %s', async (code, stopReason) => {
  const screen = await control();
  // A code without a stop reason of its own, such as `network`, falls back to `disconnect`.
  gateway.heartbeat.mockRejectedValue(refusal(code));
  await screen.heartbeat();
  expect(screen.get()).toMatchObject({ phase: 'blocked', stopReason, errorCode: code });
});

test('stops input when the lease expires, even before the connection is ready', async () => {
  const screen = await control();
  // Equal to `expiresAt`, which already counts as expired.
  now = 1000;
  screen.tick();
  expect(screen.get().stopReason).toBe('expired');

  await screen.open();
  lines[2]?.onReady();
  // The fake gateway grants the same lease again, which ends at 1000 while the clock stands at
  // 1000. The connection therefore becomes ready with an expired lease.
  await screen.takeControl();
  lines[3]?.onReady();
  expect(screen.get()).toMatchObject({ stopReason: 'expired', inputEnabled: false });
});

test('opens no connection when the page is hidden while the screen is opening', async () => {
  const screen = start();
  const opening = screen.open();
  // Runs while the status request is pending, so `open` finds its step outdated when the answer
  // arrives.
  screen.failClosed('hidden');
  await opening;
  expect(screen.get()).toMatchObject({ phase: 'blocked', stopReason: 'hidden' });
  expect(lines).toHaveLength(0);
});

test('releases a lease that arrives after the screen was closed', async () => {
  const screen = start();
  await screen.open();
  lines[0]?.onReady();
  const taking = screen.takeControl();
  // The lease has been requested but not stored yet, so `takeControl` itself has to release it.
  screen.destroy();
  await taking;
  expect(gateway.releaseLease).toHaveBeenCalledWith('s', lease);
});

test('keeps watching a screen leased by another user, and resumes with its own lease', async () => {
  // Refuses just the first request, made inside `control`. The later call of `takeControl` gets
  // the lease.
  gateway.acquireLease.mockRejectedValueOnce(refusal('lease_held'));
  const screen = await control();
  expect(screen.get()).toMatchObject({ phase: 'watching', errorCode: 'lease_held' });
  await screen.takeControl();
  lines[1]?.onReady();
  screen.failClosed('offline');
  await screen.open();
  lines[2]?.onReady();
  // The refused request makes the controller renew the lease it kept from before the interruption,
  // and that renewal succeeds.
  gateway.acquireLease.mockRejectedValueOnce(refusal('lease_held'));
  await screen.takeControl();
  lines[3]?.onReady();
  expect(screen.get().phase).toBe('controlled');
});

test('reports a lost connection while watching after a refused lease', async () => {
  gateway.acquireLease.mockRejectedValue(refusal('lease_held'));
  const screen = await control();
  // The refused request was a newer step than the viewing connection, yet the end of that
  // connection must still be noticed.
  lines[0]?.onClose({ expected: false, code: 1006 });
  expect(screen.get()).toMatchObject({ phase: 'blocked', stopReason: 'disconnect' });
});

test('reports the local computer differently from an unavailable screen', async () => {
  gateway.status.mockResolvedValue({ isReady: false, lease: free, reason: 'no_active_screen' });
  const screen = start();
  await screen.open();
  expect(screen.get().stopReason).toBe('local');
  // Without the reason `no_active_screen`, being on the local computer makes no difference.
  gateway.status.mockResolvedValue({ isReady: false, lease: free, reason: null });
  await screen.open();
  expect(screen.get()).toMatchObject({ stopReason: 'error', errorCode: 'unavailable' });
});

/**
 * Builds a new response for each call, because a response body can be read just once.
 */
const answer = (status: number, body: unknown) => async () =>
  new Response(JSON.stringify(body), { status });

// The error code of the body is normalized, so `Lease-Held` becomes `lease_held`. The overlong
// code and the empty body give an error that fits the status. A successful answer is still
// rejected if its kind is wrong, or its path belongs to another session or has a query.
test.each([
  [409, { code: 'lease_revoked' }, 'lease_revoked'],
  [409, { code: 'Lease-Held' }, 'lease_held'],
  [403, { code: 'x'.repeat(50) }, 'unauthorized'],
  [500, null, 'unavailable'],
  [200, { kind: 'vnc', path: '/api/live-screen/a%2Fb/x' }, 'invalid_response'],
  [200, { kind: 'novnc-ws', path: '/api/live-screen/other/x' }, 'invalid_response'],
  [200, { kind: 'novnc-ws', path: '/api/live-screen/a%2Fb/x?y' }, 'invalid_response'],
])('maps the response %i %j to the error %s', async (status, body, code) => {
  const calls = createLiveScreenGateway(answer(status, body));
  // The slash in the session has to be encoded, so the matching path contains `a%2Fb`.
  await expect(calls.connect('a/b', null)).rejects.toMatchObject({ code });
});

test('removes the prefix of a connection ticket, and ignores a ticket that is too short', async () => {
  const path = '/api/live-screen/s/socket';
  const connect = (wsTicket: string) =>
    createLiveScreenGateway(answer(200, { kind: 'novnc-ws', path, wsTicket })).connect('s', null);
  // Eight characters remain after the prefix and are accepted, while the seven characters below
  // are not.
  expect(await connect('tolva.ticket.12345678')).toEqual({ path, wsTicket: '12345678' });
  expect(await connect('1234567')).toEqual({ path, wsTicket: null });
});

// Latin-1 characters keep their code point. Others are offset by 0x1000000: `ж` is 1078, which
// gives 16777216 + 1078 = 16778294. Named keys without a mapping give null.
test.each([
  ['a', 97],
  ['é', 233],
  ['ж', 16778294],
  ['😀', 0x1000000 + 0x1f600],
  ['F12', 65481],
  ['Insert', null],
  ['F13', null],
])('maps the key %s to the keysym %s', (key, keysym) => expect(keysymFor(key)).toBe(keysym));

// Partial seconds are rounded up, so 29.2 seconds show as 0:30. Negative time shows as zero, and
// minutes are not converted to hours.
test.each([
  [29_200, '0:30'],
  [125_000, '2:05'],
  [-1, '0:00'],
  [3_600_000, '60:00'],
])('formats %i ms of remaining lease time as %s', (left, text) =>
  expect(formatLeaseTtl(left, 0)).toBe(text),
);
