import { RoomsApi } from '../../../engine/endpoints/rooms';
import type { RoomMessage } from '../../../engine/records/roomTypes';
import { translate } from '../../../i18n/translate';
import { showToast } from '../../../shell/kit/ToastHost';
import { patchRoom } from '../roomsStore';
import { showRoomError } from '../useRoomAction';

const change = (roomId: string, id: string, patch: Partial<RoomMessage>) =>
  patchRoom(roomId, ({ messages }) => ({
    messages: messages.map((message) => (message.id === id ? { ...message, ...patch } : message)),
  }));

async function forget(roomId: string, message: RoomMessage, memoryId: string): Promise<void> {
  try {
    await RoomsApi.revokeMemory(roomId, memoryId);
    change(roomId, message.id, { savedToMemory: false, memoryId: null });
    showToast(translate('r20a.undone'));
  } catch {
    showRoomError();
  }
}

/** Keeps a message in the memory of the project, for everybody there, or takes it out again. */
export async function toggleMemory(roomId: string, message: RoomMessage): Promise<void> {
  const { id, savedToMemory, memoryId } = message;
  if (savedToMemory && memoryId) return forget(roomId, message, memoryId);
  try {
    const saved = await RoomsApi.saveMemory(roomId, id);
    change(roomId, id, { savedToMemory: true, memoryId: saved });
    showToast(
      `${translate('r20a.saved_undo')} · ${translate('это видят все в комнате')}`,
      saved ? () => forget(roomId, message, saved) : undefined,
    );
  } catch {
    showRoomError();
  }
}

/** Lets a bot try again what has failed. */
export async function retryTurn(roomId: string, { id, turnId }: RoomMessage): Promise<void> {
  if (!turnId) return;
  try {
    await RoomsApi.retry(roomId, turnId);
    change(roomId, id, { turnState: 'queued' });
  } catch {
    showRoomError();
  }
}
