/*
 * Tests the screen store without a browser view, engine or real clock. The start helper builds a
 * store with mocked engine calls and a fake viewer, attaches a target and lets the connection
 * open. Tests then act as the remote side through the captured viewer events, move the fake clock,
 * and check the store's state and the calls that hand control back.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { codedError } from '../../engine/client/fetchEngineJsonOrThrow';
import type { ViewerEvents } from '../../screen/vnc/screenViewer';
import type { ComputerRecord } from '../shared/computerRecord';
import { createComputerScreen } from './createComputerScreen';

const lease = { leaseId: 'l', fencingToken: 'f', expiresAt: 1 };
/**
 * Captured when the store opens its viewer, so a test can call onReady or onEnd itself. It is set
 * only on a path that makes a live connection.
 */
let events: ViewerEvents;
let isInputOn: boolean;
const calls = {
  openScreenSession: vi.fn(async () => ({ sid: 's', wsTicket: null })),
  takeScreen: vi.fn(async () => lease),
  giveScreenBack: vi.fn(async () => {}),
};

beforeEach(() => {
  vi.useFakeTimers();
  // Resets the call counts, which the tests check exactly, and leaves the default successful
  // implementations in place.
  vi.clearAllMocks();
  isInputOn = false;
});
afterEach(() => vi.useRealTimers());

async function start(type: ComputerRecord['type'] = 'cloud_computer', pageHost = 'tolva.test') {
  const computer = { computerId: 'c', type } as ComputerRecord;
  const screen = createComputerScreen({
    computer,
    calls,
    pageHost,
    openViewer(_target, _path, _ticket, viewerEvents) {
      events = viewerEvents;
      return {
        setInputEnabled: (isOn) => {
          isInputOn = isOn;
        },
        setZoom: () => {},
        sendKey: () => {},
        close: () => {},
      };
    },
  });
  // An empty object is enough: the store only checks that the target is truthy and passes it to
  // the viewer, which is fake here.
  screen.setTarget({} as HTMLElement);
  // Lets the pending session promise resolve, so that the viewer is open and the connect timeout
  // is running before the test goes on.
  await vi.advanceTimersByTimeAsync(0);
  return screen;
}

test('shows screenshots until the live screen is ready, and again when it is lost', async () => {
  const screen = await start();
  expect(screen.get()).toMatchObject({ phase: 'connecting', isFrameMode: false });
  // Exactly the connect timeout. It doesn't give up the connection, so onReady can still replace
  // the screenshots afterwards.
  await vi.advanceTimersByTimeAsync(1500);
  expect(screen.get()).toMatchObject({ phase: 'watching', isFrameMode: true });
  events.onReady();
  expect(screen.get().isFrameMode).toBe(false);
  events.onEnd();
  expect(screen.get()).toMatchObject({ phase: 'watching', isFrameMode: true });
});

test('on own hardware: shows screenshots and allows control without a session', async () => {
  const screen = await start('byo_vps');
  expect(screen.get()).toMatchObject({ phase: 'watching', isFrameMode: true });
  await screen.takeOver();
  expect(screen.get().phase).toBe('controlled');
  expect(calls.openScreenSession).not.toHaveBeenCalled();
});

test('makes no live connection if a public DNS service chose the address of this page', async () => {
  // The capitals and the port check that the host is recognised in this form too.
  const screen = await start('cloud_computer', '10-0-0-1.SSLIP.io:8443');
  expect(screen.get()).toMatchObject({ phase: 'watching', isFrameMode: true });
  expect(calls.openScreenSession).not.toHaveBeenCalled();
});

test('shows an error if the screen is already controlled, and allows a retry', async () => {
  const screen = await start();
  events.onReady();
  // Fails one attempt only. The error leaves the phase alone, and the second attempt clears it
  // before asking again with the same session.
  calls.takeScreen.mockRejectedValueOnce(codedError('lease_held', 409));
  await screen.takeOver();
  expect(screen.get()).toMatchObject({ phase: 'watching', isBusy: false });
  expect(screen.get().error).toBeTruthy();
  await screen.takeOver();
  expect(screen.get()).toMatchObject({ phase: 'controlled', error: null });
  expect(isInputOn).toBe(true);
});

// Status 0 and 500 leave open whether the engine handled the request, so the lease and the phase
// stay. A 409 is a clear answer: the lease is dropped and the release counts as done.
test.each([
  ['no connection', codedError('network', 0), 'controlled'],
  ['a server error', codedError('unavailable', 500), 'controlled'],
  ['an ended lease', codedError('lease_expired', 409), 'watching'],
])('keeps control for a retry unless the lease has ended: %s', async (_, failure, phase) => {
  const screen = await start();
  await screen.takeOver();
  calls.giveScreenBack.mockRejectedValueOnce(failure);
  await screen.release('watching');
  expect(isInputOn).toBe(false);
  expect(screen.get().phase).toBe(phase);
  await screen.release('watching');
  expect(screen.get()).toMatchObject({ phase: 'watching', error: null });
});

test('returns control when the page is hidden for too long or offline', async () => {
  const screen = await start();
  await screen.takeOver();
  // Hidden for 5000 - 1000 = 4000 ms, which is within the 5000 ms limit. The second absence lasts
  // 12000 - 6000 = 6000 ms and exceeds it.
  screen.handleVisibilityChange(true, 1000);
  screen.handleVisibilityChange(false, 5000);
  expect(screen.get().phase).toBe('controlled');
  screen.handleVisibilityChange(true, 6000);
  screen.handleVisibilityChange(false, 12_000);
  // The handler starts the release without returning its promise, so pending promises must run
  // before the phase changes.
  await vi.advanceTimersByTimeAsync(0);
  expect(screen.get().phase).toBe('paused');
  expect(calls.giveScreenBack).toHaveBeenCalledTimes(1);

  await screen.takeOver();
  screen.handleOffline();
  expect(isInputOn).toBe(false);
  // Still the one call from the absence above: going offline blocks input and pauses but sends
  // nothing. The lease is kept, and coming online gives it back.
  expect(calls.giveScreenBack).toHaveBeenCalledTimes(1);
  screen.handleOnline();
  await vi.advanceTimersByTimeAsync(0);
  expect(calls.giveScreenBack).toHaveBeenLastCalledWith('c', 's', lease);
  expect(screen.get().phase).toBe('paused');
});

test('returns control when the view is closed while only screenshots are shown', async () => {
  const screen = await start();
  events.onReady();
  await screen.takeOver();
  // Losing the live screen switches to screenshots, the mode in which closing the view must give
  // the lease back explicitly.
  events.onEnd();
  expect(screen.get().phase).toBe('controlled');
  screen.setTarget(null);
  expect(calls.giveScreenBack).toHaveBeenCalledWith('c', 's', lease);
});

test('is busy while a computer is being disconnected, and shows an error on failure', async () => {
  const screen = await start();
  let fail = () => {};
  const leaving = screen.releaseAndRun(
    () =>
      new Promise((_, reject) => {
        fail = () => reject(new Error('down'));
      }),
  );
  // The work starts only after the release has finished. Without this step `fail` would still be
  // the empty function and the promise would never reject.
  await vi.advanceTimersByTimeAsync(0);
  expect(screen.get().isBusy).toBe(true);
  fail();
  expect(await leaving).toBe(false);
  expect(screen.get()).toMatchObject({ isBusy: false, error: expect.any(String) });
});

test('returns control that was granted after the view was closed', async () => {
  const screen = await start();
  // Deliberately not awaited, so the view closes while the request is running. The lease isn't
  // stored yet at that point, so the expected call comes from takeOver, not from setTarget.
  const taking = screen.takeOver();
  screen.setTarget(null);
  await taking;
  expect(calls.giveScreenBack).toHaveBeenCalledWith('c', 's', lease);
});
