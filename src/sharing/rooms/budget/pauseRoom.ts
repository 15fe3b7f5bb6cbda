import { RoomsApi } from '../../../engine/endpoints/rooms';
import type { Room } from '../../../engine/records/roomTypes';
import { patchRoom } from '../roomsStore';
import { showRoomError } from '../useRoomAction';

const show = (roomId: string, paused: boolean) =>
  patchRoom(roomId, ({ budget }) => ({ budget: { ...budget, paused } }));

/** Lets all bots of the room rest, or go on. It shows at once, and is taken back when it fails. */
export async function pauseRoom({ id, budget: { paused } }: Room): Promise<void> {
  show(id, !paused);
  try {
    await RoomsApi.pause(id, !paused);
  } catch {
    show(id, paused);
    showRoomError();
  }
}
