import { changeRoom } from '../workspaces/rooms';
import { notifyRoomAdmins } from '../workspaces/threads/inboxRows';
import type { RoomContext } from './roomMembers';

/**
 * Asks the admins of a room for a larger budget. The request stays in their inbox until the limit
 * is set again.
 */
export function requestBudget({ workspace, room }: RoomContext): void {
  // A repeated request changes nothing.
  if (room.settings.budgetAsked?.by === workspace.person) return;
  changeRoom(workspace, room, { budgetAsked: { by: workspace.person, at: workspace.clock.now() } });
  notifyRoomAdmins(workspace);
}

export function clearBudgetRequest({ workspace, room }: RoomContext, person: string): void {
  if (room.settings.budgetAsked?.by !== person) return;
  changeRoom(workspace, room, { budgetAsked: undefined });
  notifyRoomAdmins(workspace);
}
