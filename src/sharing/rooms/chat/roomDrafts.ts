import { createTextDrafts } from '../../../engine/drafts';
import { newRoomClientId } from '../../../engine/endpoints/rooms';
import type { Room } from '../../../engine/records/roomTypes';
import { roomFiles } from './roomDraftFiles';

/** The unsent text for each room. */
export const roomTexts = createTextDrafts('tolva.r20a.draft.', 'tolva.r20a.send.', newRoomClientId);

/** Removes the draft of a message that has arrived. */
export function confirmSent(roomId: string, clientMessageId: string | null): void {
  const sent = roomTexts.confirmSent(roomId, clientMessageId);
  if (!sent || sent.files.length === 0) return;
  const isSent = (path = '') => sent.files.includes(path);
  const left = roomFiles.get(roomId).filter(({ uploaded }) => !isSent(uploaded?.path));
  roomFiles.removeSent(roomId, left);
}

/** Finds messages that have arrived although their response was lost or the page was closed. */
export function confirmArrived({ id, messages }: Room): void {
  for (const { clientMessageId } of messages) confirmSent(id, clientMessageId);
}
