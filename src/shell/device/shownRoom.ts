import { deviceStorage, tabStorage } from '../../engine/deviceStorage';

const key = 'tolva.r20a.open';
const scopeKey = 'tolva.r20a.scope';

/** Whose bots and rooms the navigation shows: only the viewer's own, or those of the team. */
export type RoomsScope = 'me' | 'team';

export const readRoomsScope = (): RoomsScope =>
  deviceStorage.read(scopeKey) === 'team' ? 'team' : 'me';

export const saveRoomsScope = (scope: RoomsScope): void =>
  void deviceStorage.write(scopeKey, scope);

/** The room that this tab showed before it was loaded anew; a new one goes on where the last was left. */
export const readShownRoom = (): string | null =>
  (tabStorage.read(key) ?? deviceStorage.read(key)) || null;

export function saveShownRoom(roomId: string | null): void {
  // Empty where a room was left: another tab may have one open.
  tabStorage.write(key, roomId ?? '');
  if (roomId === null) deviceStorage.remove(key);
  else deviceStorage.write(key, roomId);
}
