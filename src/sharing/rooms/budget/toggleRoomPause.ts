import { RoomsApi } from '../../../engine/endpoints/rooms';
import type { Room } from '../../../engine/records/roomTypes';
import { patchRoom } from '../roomsStore';
import { showRoomError } from '../useRoomAction';

const setPaused = (roomId: string, paused: boolean) =>
  patchRoom(roomId, ({ budget }) => ({ budget: { ...budget, paused } }));

/**
 * Pauses or resumes all bots of the room. The change shows immediately and is undone if the
 * request fails.
 */
export async function toggleRoomPause({ id, budget: { paused } }: Room): Promise<void> {
  setPaused(id, !paused);
  try {
    await RoomsApi.pause(id, !paused);
  } catch {
    setPaused(id, paused);
    showRoomError();
  }
}
