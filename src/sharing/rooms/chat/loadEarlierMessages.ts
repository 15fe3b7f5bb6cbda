import { RoomsApi } from '../../../engine/endpoints/rooms';
import type { Room } from '../../../engine/records/roomTypes';
import { mergeMessages } from '../roomMessages';
import { patchRoom } from '../roomsStore';

/**
 * Loads the messages before the first loaded one, at least back to the target message if there is
 * one. Resolves to whether there were any.
 */
export async function loadEarlierMessages(
  { id, messages: [first] }: Room,
  targetMessageId?: string,
): Promise<boolean> {
  if (!first || first.seqNo <= 1) return false;
  const earlier = await RoomsApi.earlier(id, first.seqNo, targetMessageId);
  patchRoom(id, ({ messages }) => ({ messages: mergeMessages(messages, earlier) }));
  return earlier.length > 0;
}
