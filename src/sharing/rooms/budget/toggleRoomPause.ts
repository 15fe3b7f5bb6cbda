import { RoomsApi } from '../../../engine/endpoints/rooms';
import type { Room } from '../../../engine/records/roomTypes';
import { patchRoom } from '../roomsStore';

const setPaused = (roomId: string, paused: boolean) =>
  patchRoom(roomId, ({ budget }) => ({ budget: { ...budget, paused } }));

/**
 * Pauses or resumes all bots of the room. The change shows immediately and is undone if the
 * request fails. Resolves to whether it succeeded.
 */
export async function toggleRoomPause({ id, budget: { paused } }: Room): Promise<boolean> {
  setPaused(id, !paused);
  try {
    await RoomsApi.pause(id, !paused);
    return true;
  } catch {
    setPaused(id, paused);
    return false;
  }
}
