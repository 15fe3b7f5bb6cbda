import type { Workspace } from '../context';
import { getRoomWorkspace } from '../workspaces/rooms';
import type { SearchableRoom } from '../workspaces/search/searchQuery';
import { listRooms } from './roomMembers';
import { RoomMessageSerializer } from './roomMessageSerializer';

export const listSearchableRooms = (w: Workspace): SearchableRoom[] =>
  listRooms(w).map((room) => {
    let serializer: RoomMessageSerializer | undefined;
    return {
      id: room.id,
      threadId: room.threadId,
      find(messageId) {
        serializer ??= new RoomMessageSerializer(getRoomWorkspace(w, room), room);
        return serializer.find(messageId);
      },
    };
  });
