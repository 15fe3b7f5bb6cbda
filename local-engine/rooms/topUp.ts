import { changeRoom } from '../homes/rooms';
import { tellRoomAdmins } from '../homes/threads/inboxRows';
import type { Place } from './people';

/** Asks those who look after a room for more money. It waits in their inbox until the limit is set anew. */
export function askForBudget({ home, room }: Place): void {
  // Who asks again means the same.
  if (room.settings.budgetAsked?.by === home.person) return;
  changeRoom(home, room, { budgetAsked: { by: home.person, at: home.clock.now() } });
  tellRoomAdmins(home);
}

/** Whoever is gone waits for no money. */
export function endBudgetWish({ home, room }: Place, person: string): void {
  if (room.settings.budgetAsked?.by !== person) return;
  changeRoom(home, room, { budgetAsked: undefined });
  tellRoomAdmins(home);
}
