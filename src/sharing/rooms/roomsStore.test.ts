// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { RoomsApi } from '../../engine/endpoints/rooms';
import type { Room } from '../../engine/records/roomTypes';
import {
  findRoom,
  loadRooms,
  openRoom,
  patchRoom,
  reloadRooms,
  resetRooms,
  roomsStore,
  setRoomsScope,
  upsertRoom,
} from './roomsStore';
import { makeRoom } from './testing/makeRoom';

/**
 * Read directly from storage, because the scope in the store can differ from the saved one.
 */
const scopeKey = 'tolva.r20a.scope';
const message = { id: 'm', seqNo: 1, at: 1, text: 'Hello' };
/**
 * Resolves the latest list request. Each new request replaces it, so call it after the request has
 * started.
 */
let answer: (rooms: Room[]) => void = () => {};

beforeEach(() => {
  vi.spyOn(RoomsApi, 'list').mockImplementation(
    () =>
      new Promise((resolve) => {
        answer = resolve;
      }),
  );
});
// Storage is cleared first, because resetRooms reads the saved scope into the new state. Otherwise
// "team" would leak into the next test.
afterEach(() => {
  localStorage.clear();
  resetRooms();
  vi.restoreAllMocks();
});

it('loads the rooms once for simultaneous calls, and again after a failure', async () => {
  vi.mocked(RoomsApi.list).mockRejectedValueOnce(new Error('offline'));
  // Both calls get the same promise. It resolves despite the error, because load catches it, and
  // is then forgotten so that the next call sends a new request.
  await Promise.all([loadRooms(), loadRooms()]);
  expect(RoomsApi.list).toHaveBeenCalledOnce();
  expect(roomsStore.get().available).toBe(false);
  const loading = loadRooms();
  answer([makeRoom()]);
  await loading;
  expect(roomsStore.get()).toMatchObject({ available: true, rooms: [{ id: 'r1' }] });
});

it('keeps loaded messages and the open room when the room list is refreshed', async () => {
  upsertRoom(makeRoom({ messages: [message] }));
  upsertRoom(makeRoom({ id: 'joined just now' }));
  openRoom('joined just now');
  const loading = loadRooms();
  // The response lacks the open room, as if it was created before the user joined.
  answer([makeRoom({ unreadCount: 3 })]);
  await loading;
  expect(roomsStore.get().openRoomId).toBe('joined just now');
  expect(findRoom('joined just now')).toBeDefined();
  expect(findRoom('r1')).toMatchObject({ unreadCount: 3, messages: [{ id: 'm' }] });
});

it('shows own rooms when there is no team, but remembers the chosen scope', async () => {
  setRoomsScope('team');
  const loading = loadRooms();
  answer([makeRoom({ kind: 'private' })]);
  await loading;
  // The fallback to "me" changes only the store and is not saved.
  expect(roomsStore.get().scope).toBe('me');
  expect(localStorage.getItem(scopeKey)).toBe('team');
});

it('ignores a room list that arrives after the rooms were reset', async () => {
  const loading = loadRooms();
  // Raises the generation, so the response of the running request is dropped.
  resetRooms();
  answer([makeRoom()]);
  await loading;
  expect(roomsStore.get()).toMatchObject({ available: false, rooms: [] });
});

it('loads the rooms once more when a reload is requested during loading', async () => {
  const before = loadRooms();
  const after = Promise.all([reloadRooms(), reloadRooms()]);
  answer([]);
  await before;
  // The second request starts only after the first has settled. Answering earlier would resolve
  // the old promise again and leave the new one pending.
  await vi.waitFor(() => expect(RoomsApi.list).toHaveBeenCalledTimes(2));
  answer([makeRoom()]);
  await after;
  expect(findRoom('r1')).toBeDefined();
  expect(RoomsApi.list).toHaveBeenCalledTimes(2);
});

it.each([
  ['keep their order while the list is visible', 'team', ['a', 'b', 'new']],
  ['are sorted by their latest activity while the list is hidden', 'me', ['new', 'b', 'a']],
] as const)('after a refresh, rooms %s', async (_case, scope, order) => {
  setRoomsScope(scope);
  // New rooms go to the top, so the known order is a, b. With the scope "me" that order is ignored
  // and the order of the response stays.
  for (const id of ['b', 'a']) upsertRoom(makeRoom({ id }));
  const loading = loadRooms();
  answer(['new', 'b', 'a'].map((id) => makeRoom({ id })));
  await loading;
  expect(roomsStore.get().rooms.map(({ id }) => id)).toEqual(order);
});

it('removes a room without access as soon as the user leaves it', () => {
  upsertRoom(makeRoom({ id: 'closed' }));
  patchRoom('closed', () => ({ accessRevoked: true }));
  openRoom('closed');
  expect(findRoom('closed')).toBeDefined();
  // Opening the room kept it in the list. Closing it removes it, and without any group left the
  // scope falls back to "me".
  openRoom(null);
  expect(roomsStore.get()).toMatchObject({ rooms: [], scope: 'me' });
});
