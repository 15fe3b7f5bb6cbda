import { RoomsApi } from '../../../engine/endpoints/rooms';
import type { Room } from '../../../engine/records/roomTypes';
import { putMessage } from '../roomMessages';
import { patchRoom } from '../roomsStore';

/** Loads what stands before the first known message. Resolves to whether there was anything. */
export async function loadEarlier({ id, messages: [first] }: Room): Promise<boolean> {
  if (!first || first.seqNo <= 1) return false;
  const earlier = await RoomsApi.earlier(id, first.seqNo);
  patchRoom(id, ({ messages }) => ({ messages: earlier.reduce(putMessage, messages) }));
  return earlier.length > 0;
}
