import { changeRoom } from '../homes/rooms';
import { tellRoomAdmins } from '../homes/threads/inboxRows';
import type { Place } from './people';

/** Asks those who look after a room for more money. It waits in their inbox until the limit is set anew. */
export function askForBudget({ home, room }: Place): void {
  changeRoom(home, room, { budgetAsked: { by: home.person, at: home.clock.now() } });
  tellRoomAdmins(home);
}
