import type { Workspace } from '../context';
import { type BudgetRequest, changeRoom, type Room } from '../workspaces/rooms';
import { notifyRoomAdmins } from '../workspaces/threads/inboxRows';
import type { RoomContext } from './roomMembers';

export const listBudgetRequests = ({ settings }: Room): BudgetRequest[] =>
  [settings.budgetAsked ?? []].flat();

/** Replaces the request of a person, or removes it if there is no new one. */
export function saveBudgetRequest(
  w: Workspace,
  room: Room,
  person: string,
  request?: BudgetRequest,
): void {
  const requests = listBudgetRequests(room).flatMap((one) =>
    one.by === person ? (request ?? []) : one,
  );
  changeRoom(w, room, { budgetAsked: requests });
}

/**
 * Asks the admins of a room for a larger budget. The request stays in their inbox until the limit
 * is set again.
 */
export function requestBudget({ workspace, room }: RoomContext): void {
  const requests = listBudgetRequests(room);
  // A repeated request changes nothing.
  if (requests.some(({ by }) => by === workspace.person)) return;
  const request = { by: workspace.person, at: workspace.clock.now() };
  changeRoom(workspace, room, { budgetAsked: [...requests, request] });
  notifyRoomAdmins(workspace);
}

export function clearBudgetRequest({ workspace, room }: RoomContext, person: string): void {
  if (!listBudgetRequests(room).some(({ by }) => by === person)) return;
  saveBudgetRequest(workspace, room, person);
  notifyRoomAdmins(workspace);
}
