import { tellRoom } from '../homes/rooms';
import type { Place } from './people';

/** Everybody reads the room anew when somebody comes or goes, so many of them count as one. */
const WAITS = 1000;

const due = new Set<string>();

export function tellPresence({ home, room }: Place): void {
  if (due.has(room.id)) return;
  due.add(room.id);
  const tell = () => {
    due.delete(room.id);
    if (!home.ending.aborted) tellRoom(home, room.id, 'presence');
  };
  setTimeout(tell, WAITS).unref();
}
