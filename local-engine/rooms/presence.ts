import { publishRoomEvent } from '../workspaces/rooms';
import type { RoomContext } from './roomMembers';

/**
 * Each event makes all pages reload the room, so people who come or go within this time cause
 * only one.
 */
const DEBOUNCE_MS = 1000;

const scheduledRooms = new Set<string>();

export function publishPresence({ workspace, room }: RoomContext): void {
  if (scheduledRooms.has(room.id)) return;
  scheduledRooms.add(room.id);
  const publish = () => {
    scheduledRooms.delete(room.id);
    if (!workspace.shutdownSignal.aborted) publishRoomEvent(workspace, room.id, 'presence');
  };
  setTimeout(publish, DEBOUNCE_MS).unref();
}
