import type { Workspace } from '../context';
import { getRoomWorkspace } from '../workspaces/rooms';
import type { SearchableRoom } from '../workspaces/search/searchQuery';
import { hasRoomAccess, listRooms } from './roomMembers';
import { RoomMessageSerializer } from './roomMessageSerializer';

/** Returns the rooms of the person by the ids of their threads. */
export const listSearchableRooms = (w: Workspace): Map<string, SearchableRoom> =>
  new Map(
    listRooms(w).map((room) => {
      let serializer: RoomMessageSerializer | undefined;
      const searchable: SearchableRoom = {
        id: room.id,
        find(messageId) {
          // A search pauses, and the person may have left the room meanwhile.
          if (!hasRoomAccess(w, room, w.person)) return undefined;
          serializer ??= new RoomMessageSerializer(getRoomWorkspace(w, room), room);
          return serializer.find(messageId);
        },
      };
      return [room.threadId, searchable];
    }),
  );
