import { tabStorage } from '../../engine/deviceStorage';

const key = 'tolva.r20a.open';

/** The room that this tab showed before it was loaded anew. */
export const readShownRoom = (): string | null => tabStorage.read(key);

export function saveShownRoom(roomId: string | null): void {
  if (roomId === null) tabStorage.remove(key);
  else tabStorage.write(key, roomId);
}
