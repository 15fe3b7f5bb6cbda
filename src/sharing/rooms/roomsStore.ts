import { RoomsApi } from '../../engine/endpoints/rooms';
import { emitPageEvent, onUserSignOut } from '../../engine/pageEvents';
import type { Room } from '../../engine/records/roomTypes';
import { createStore } from '../../engine/store';
import { type RoomsScope, readRoomsScope, saveRoomsScope } from '../../shell/device/roomsScope';
import { useStore } from '../../shell/kit/useStore';

export const roomTabs = ['chat', 'access', 'files', 'board'] as const;
export type RoomTab = (typeof roomTabs)[number];

export interface RoomsState {
  /** The engine serves rooms. */
  available: boolean;
  rooms: Room[];
  scope: RoomsScope;
  /** The room on the main stage, and what of it is shown. */
  openRoomId: string | null;
  tab: RoomTab;
  /** A message of the open room that is to come into view. */
  soughtId: string | null;
}

const emptyState = (): RoomsState => ({
  available: false,
  rooms: [],
  scope: readRoomsScope(),
  openRoomId: null,
  tab: 'chat',
  soughtId: null,
});

export const roomsStore = createStore<RoomsState>(emptyState());

export const useRooms = <V>(select: (state: RoomsState) => V): V => useStore(roomsStore, select);

export const findRoom = (roomId: string): Room | undefined =>
  roomsStore.get().rooms.find(({ id }) => id === roomId);

export const useRoom = (roomId: string): Room | undefined =>
  useRooms(({ rooms }) => rooms.find(({ id }) => id === roomId));

const hasGroup = (rooms: Room[]): boolean => rooms.some(({ kind }) => kind !== 'private');

export const hasSharedRooms = ({ available, rooms }: RoomsState): boolean =>
  available && hasGroup(rooms);

export const hasUnreadRooms = ({ rooms }: RoomsState): boolean =>
  rooms.some(({ unreadCount }) => unreadCount > 0);

export function setRoomsScope(scope: RoomsScope): void {
  saveRoomsScope(scope);
  roomsStore.set({ scope });
  if (scope === 'me') openRoom(null);
}

/** Puts a room on the main stage, maybe at one of its messages; null gives the stage back. */
export function openRoom(
  roomId: string | null,
  tab: RoomTab = 'chat',
  soughtId: string | null = null,
): void {
  if (roomId !== null) setRoomsScope('team');
  roomsStore.set(({ rooms: known, scope }) => {
    // A room that is closed to the viewer stands in the list no longer than on the stage.
    const rooms = known.filter(({ id, accessRevoked }) => id === roomId || !accessRevoked);
    const shown = { openRoomId: roomId, tab, soughtId };
    if (rooms.length === known.length) return shown;
    return { ...shown, rooms, scope: hasGroup(rooms) ? scope : 'me' };
  });
}

/** Merges a record into the room with its id, or puts a new room first. */
export function upsertRoom(room: Room): void {
  roomsStore.set(({ rooms }) => ({
    available: true,
    rooms: rooms.some(({ id }) => id === room.id)
      ? rooms.map((known) => (known.id === room.id ? { ...known, ...room } : known))
      : [room, ...rooms],
  }));
}

export function patchRoom(roomId: string, patch: (room: Room) => Partial<Room>): void {
  const room = findRoom(roomId);
  if (room) upsertRoom({ ...room, ...patch(room) });
}

type RoomsView = 'share-room' | 'add';

export const openRoomsView = (view: RoomsView, roomId?: string): void =>
  emitPageEvent('tolva:r20a', { view, roomId });

/** Whoever comes from the list of bots on a phone is back there when they make no group. */
export const openNewGroup = (isFromHome: boolean): void =>
  emitPageEvent('tolva:r20a', { view: 'new-group', isFromHome });

/** Whoever looks at the list finds each room where it stood, and new ones below. */
function inOrderOf(known: Room[], rooms: Room[]): Room[] {
  const places = new Map(known.map(({ id }, place) => [id, place]));
  const placeOf = ({ id }: Room) => places.get(id) ?? known.length;
  return [...rooms].sort((one, other) => placeOf(one) - placeOf(other));
}

let loading: Promise<void> | null = null;
/** Counts the accounts that the page has seen: an answer for an earlier one is dropped. */
let generation = 0;

async function load(): Promise<void> {
  const own = generation;
  try {
    const rooms = await RoomsApi.list();
    if (own !== generation) return;
    roomsStore.set(({ scope, openRoomId, rooms: known }) => {
      const open = known.find(({ id }) => id === openRoomId);
      const isNew = open && !rooms.some(({ id }) => id === openRoomId);
      return {
        available: true,
        rooms: inOrderOf(scope === 'team' ? known : [], [...(isNew ? [open] : []), ...rooms]).map(
          (room) => {
            // The open room is kept current by its own stream, and the list brings no messages.
            if (room.id === openRoomId) return open ?? room;
            const messages = known.find(({ id }) => id === room.id)?.messages ?? room.messages;
            return { ...room, messages };
          },
        ),
        scope: open || hasGroup(rooms) ? scope : 'me',
      };
    });
  } catch {
    // What is known stays; without any rooms their controls stay away until the next load.
  }
}

/** Reads the list of rooms. Whoever asks while it is being read gets the same answer. */
export function loadRooms(): Promise<void> {
  loading ??= load().finally(() => {
    loading = null;
  });
  return loading;
}

/** An answer that is on its way may not know of a change yet. */
export async function reloadRooms(): Promise<void> {
  await loading;
  await loadRooms();
}

/** Reads one room. Resolves to whether whoever has asked for it is still here. */
export async function loadRoom(roomId: string): Promise<boolean> {
  const own = generation;
  const room = await RoomsApi.get(roomId);
  if (own !== generation) return false;
  if (room) upsertRoom({ ...room, accessRevoked: false });
  return true;
}

/** Another person may sign in next. */
export function forgetRooms(): void {
  generation += 1;
  loading = null;
  roomsStore.set(emptyState());
}

onUserSignOut(forgetRooms);
