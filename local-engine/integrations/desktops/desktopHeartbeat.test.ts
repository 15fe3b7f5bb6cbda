/*
 * Steps a `DesktopHeartbeat` through silence, an answer and a disconnection. Fake timers also
 * control `Date.now()`, so they must be in place before it is created.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { DesktopHeartbeat } from './desktopHeartbeat';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const key = (code: number) => ({ bytes: Buffer.from([4, 1, code]), isInput: true });

test('input waits while a desktop does not respond, and is dropped when it disconnects', () => {
  const socket = { write: vi.fn(), resetAndDestroy: vi.fn() };
  const typed = () =>
    socket.write.mock.calls.flatMap(([bytes]) => (bytes[0] === 4 ? [bytes[2]] : []));
  const heartbeat = new DesktopHeartbeat(socket);
  const wait = (seconds: number) => {
    for (let second = 0; second < seconds; second += 1) {
      vi.advanceTimersByTime(1000);
      heartbeat.check();
    }
  };
  wait(20);
  expect(socket.write).not.toHaveBeenCalled();
  heartbeat.send({ bytes: Buffer.from([3]), isInput: false });
  heartbeat.send(key(1));
  // The check at 21 seconds sends a ping. At 26 it has been unanswered for 5 seconds, so key 2 is
  // held.
  wait(6);
  heartbeat.send(key(2));
  expect(typed()).toEqual([1]);
  heartbeat.markAlive();
  expect(typed()).toEqual([1, 2]);

  // Silence counts from 26 seconds again: the ping goes out at 30, key 3 is held at 34, and the
  // check at 39 resets the connection.
  wait(8);
  heartbeat.send(key(3));
  expect(socket.resetAndDestroy).not.toHaveBeenCalled();
  wait(6);
  expect(socket.resetAndDestroy).toHaveBeenCalled();
  expect(typed()).toEqual([1, 2]);
});
