import { RoomsApi } from '../../../engine/endpoints/rooms';
import type { Room } from '../../../engine/records/roomTypes';
import { putMessages } from '../roomMessages';
import { patchRoom } from '../roomsStore';

/** Loads what stands before the first known message, back to the sought one where there is one.
 * Resolves to whether there was anything. */
export async function loadEarlier(
  { id, messages: [first] }: Room,
  soughtId?: string,
): Promise<boolean> {
  if (!first || first.seqNo <= 1) return false;
  const earlier = await RoomsApi.earlier(id, first.seqNo, soughtId);
  patchRoom(id, ({ messages }) => ({ messages: putMessages(messages, earlier) }));
  return earlier.length > 0;
}
