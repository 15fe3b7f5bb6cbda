import { deviceStorage } from '../../engine/deviceStorage';

const key = 'tolva.r20a.scope';

/** Whose bots and rooms the navigation shows: only the user's own, or those of the team. */
export type RoomsScope = 'me' | 'team';

export const readRoomsScope = (): RoomsScope =>
  deviceStorage.read(key) === 'team' ? 'team' : 'me';

export const saveRoomsScope = (scope: RoomsScope): void => void deviceStorage.write(key, scope);
