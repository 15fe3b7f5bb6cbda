/*
 * Carries out what a user can do with a message: save it to the memory, remove it from there, or
 * retry a failed answer. Each action asks the server first and patches the store after success, so
 * a failed request leaves the message as it was and shows an error.
 */
import { RoomsApi } from '../../../engine/endpoints/rooms';
import type { RoomMessage } from '../../../engine/records/roomTypes';
import { translate } from '../../../i18n/translate';
import { showToast } from '../../../shell/kit/ToastHost';
import { patchRoom } from '../roomsStore';
import { showRoomError } from '../useRoomAction';

/**
 * Copies just the message with this id. The others keep their identity, which the memoised message
 * items rely on to skip rendering.
 */
const patchMessage = (roomId: string, id: string, patch: Partial<RoomMessage>) =>
  patchRoom(roomId, ({ messages }) => ({
    messages: messages.map((message) => (message.id === id ? { ...message, ...patch } : message)),
  }));

async function removeMemory(roomId: string, message: RoomMessage, memoryId: string): Promise<void> {
  try {
    await RoomsApi.revokeMemory(roomId, memoryId);
    patchMessage(roomId, message.id, { savedToMemory: false, memoryId: null });
    showToast(translate('r20a.undone'));
  } catch {
    showRoomError();
  }
}

/** Saves a message in the project memory, which all members share, or removes it from there. */
export async function toggleMemory(roomId: string, message: RoomMessage): Promise<void> {
  const { id, savedToMemory, memoryId } = message;
  // Removal needs the memoryId. A message marked as saved without one goes on to saveMemory and
  // takes the id from its answer.
  if (savedToMemory && memoryId) return removeMemory(roomId, message, memoryId);
  try {
    const saved = await RoomsApi.saveMemory(roomId, id);
    patchMessage(roomId, id, { savedToMemory: true, memoryId: saved });
    // The undo uses the id just returned, since the captured message still holds the values from
    // before the save. Without an id no undo is offered.
    showToast(
      `${translate('r20a.saved_undo')} · ${translate('это видят все в комнате')}`,
      saved ? () => removeMemory(roomId, message, saved) : undefined,
    );
  } catch {
    showRoomError();
  }
}

/** Lets the bot answer again after a failure. */
export async function retryTurn(roomId: string, { id, turnId }: RoomMessage): Promise<void> {
  if (!turnId) return;
  try {
    await RoomsApi.retry(roomId, turnId);
    patchMessage(roomId, id, { turnState: 'queued' });
  } catch {
    showRoomError();
  }
}
