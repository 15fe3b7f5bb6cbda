import { RoomsApi } from '../../engine/endpoints/rooms';
import { emitPageEvent, onUserSignOut } from '../../engine/pageEvents';
import type { Room } from '../../engine/records/roomTypes';
import { createStore } from '../../engine/store';
import { type RoomsScope, readRoomsScope, saveRoomsScope } from '../../shell/device/roomsScope';
import { useStore } from '../../shell/kit/useStore';

export const roomTabs = ['chat', 'access', 'files', 'board'] as const;
export type RoomTab = (typeof roomTabs)[number];

export interface RoomsState {
  /** Whether the engine supports rooms. */
  available: boolean;
  rooms: Room[];
  scope: RoomsScope;
  /** The open room, and its selected tab. */
  openRoomId: string | null;
  tab: RoomTab;
  /** A message of the open room to scroll to. */
  targetMessageId: string | null;
}

const emptyState = (): RoomsState => ({
  available: false,
  rooms: [],
  scope: readRoomsScope(),
  openRoomId: null,
  tab: 'chat',
  targetMessageId: null,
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

/** Opens a room, optionally at one of its messages. Null closes the open room. */
export function openRoom(
  roomId: string | null,
  tab: RoomTab = 'chat',
  targetMessageId: string | null = null,
): void {
  if (roomId !== null) setRoomsScope('team');
  roomsStore.set(({ rooms: known, scope }) => {
    // Rooms that the user was removed from leave the list when they are closed.
    const rooms = known.filter(({ id, accessRevoked }) => id === roomId || !accessRevoked);
    const shown = { openRoomId: roomId, tab, targetMessageId };
    if (rooms.length === known.length) return shown;
    return { ...shown, rooms, scope: hasGroup(rooms) ? scope : 'me' };
  });
}

/** Merges the record into the room with the same id, or adds a new room at the top. */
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

/** On phones, cancelling the dialog returns to the bot list if it was opened from there. */
export const openNewGroup = (isFromHome: boolean): void =>
  emitPageEvent('tolva:r20a', { view: 'new-group', isFromHome });

/**
 * Keeps the order of the known rooms and adds new ones at the end, so that the list does not
 * change while the user looks at it.
 */
function keepOrder(known: Room[], rooms: Room[]): Room[] {
  const positions = new Map(known.map(({ id }, place) => [id, place]));
  const getPosition = ({ id }: Room) => positions.get(id) ?? known.length;
  return [...rooms].sort((one, other) => getPosition(one) - getPosition(other));
}

let loading: Promise<void> | null = null;
/** Increases with each sign-out. Responses to requests of an earlier user are ignored. */
let generation = 0;

async function load(): Promise<void> {
  const startGeneration = generation;
  try {
    const rooms = await RoomsApi.list();
    if (startGeneration !== generation) return;
    roomsStore.set(({ scope, openRoomId, rooms: known }) => {
      const open = known.find(({ id }) => id === openRoomId);
      const isNew = open && !rooms.some(({ id }) => id === openRoomId);
      return {
        available: true,
        rooms: keepOrder(scope === 'team' ? known : [], [...(isNew ? [open] : []), ...rooms]).map(
          (room) => {
            // The open room is updated by its own event stream. The list contains no messages, so
            // the loaded ones are kept.
            if (room.id === openRoomId) return open ?? room;
            const messages = known.find(({ id }) => id === room.id)?.messages ?? room.messages;
            return { ...room, messages };
          },
        ),
        scope: open || hasGroup(rooms) ? scope : 'me',
      };
    });
  } catch {
    // Keeps the loaded rooms after an error. If rooms were never available, their controls stay
    // hidden until the next load.
  }
}

/** Loads the list of rooms. Simultaneous calls share one request. */
export function loadRooms(): Promise<void> {
  loading ??= load().finally(() => {
    loading = null;
  });
  return loading;
}

/** Waits for a running request, because its response may not contain the latest change. */
export async function reloadRooms(): Promise<void> {
  await loading;
  await loadRooms();
}

/** Loads one room. Resolves to false if the user has signed out meanwhile. */
export async function loadRoom(roomId: string): Promise<boolean> {
  const startGeneration = generation;
  const room = await RoomsApi.get(roomId);
  if (startGeneration !== generation) return false;
  if (room) upsertRoom({ ...room, accessRevoked: false });
  return true;
}

export function resetRooms(): void {
  generation += 1;
  loading = null;
  roomsStore.set(emptyState());
}

onUserSignOut(resetRooms);
