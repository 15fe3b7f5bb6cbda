// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { RoomsApi } from '../engine/endpoints/rooms';
import { EngineError } from '../engine/errors';
import { normalizeRoom } from '../engine/records/room';
import { createStore } from '../engine/store';
import { pollForAccess } from './pollForAccess';
import { openLinkedRoom } from './rooms/openLinkedRoom';
import { findRoom, loadRoom, resetRooms, roomsStore, upsertRoom } from './rooms/roomsStore';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.restoreAllMocks();
  resetRooms();
});

const engine = createStore({ inboxChanges: 0 });

it('restores access to the room when the engine grants it again', async () => {
  const room = normalizeRoom({ id: 'r1', kind: 'project_group' });
  if (!room) throw new Error('No room');
  upsertRoom({ ...room, accessRevoked: true });
  const get = vi.spyOn(RoomsApi, 'get').mockRejectedValueOnce(new EngineError('', 404));
  get.mockResolvedValue(room);
  const stop = pollForAccess(() => loadRoom('r1'), engine);
  await vi.advanceTimersByTimeAsync(5000);
  expect(findRoom('r1')?.accessRevoked).toBe(true);
  // The engine's event triggers a check before the next interval.
  engine.set({ inboxChanges: 1 });
  await vi.advanceTimersByTimeAsync(0);
  expect(findRoom('r1')?.accessRevoked).toBe(false);
  stop();
  engine.set({ inboxChanges: 2 });
  await vi.advanceTimersByTimeAsync(20_000);
  expect(get).toHaveBeenCalledTimes(2);
});

it('checks immediately when the page becomes visible again', async () => {
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  const checkAccess = vi.fn(async () => {});
  const stop = pollForAccess(checkAccess, engine);
  await vi.advanceTimersByTimeAsync(20_000);
  expect(checkAccess).not.toHaveBeenCalled();
  hidden.mockReturnValue(false);
  document.dispatchEvent(new Event('visibilitychange'));
  expect(checkAccess).toHaveBeenCalledOnce();
  stop();
});

it('ignores a room that arrives after the rooms were reset', async () => {
  const room = normalizeRoom({ id: 'r1', kind: 'project_group' });
  let answer = (_: typeof room) => {};
  vi.spyOn(RoomsApi, 'get').mockReturnValue(
    new Promise((resolve) => {
      answer = resolve;
    }),
  );
  const stop = pollForAccess(() => loadRoom('r1'), engine);
  await vi.advanceTimersByTimeAsync(5000);
  const entering = openLinkedRoom('r1', undefined, null);
  stop();
  resetRooms();
  answer(room);
  await entering;
  expect(roomsStore.get()).toMatchObject({ rooms: [], openRoomId: null });
});
