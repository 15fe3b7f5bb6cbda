import { parseDraftFiles, stringifyDraftFiles } from '../../../engine/draftFiles';
import { createDrafts } from '../../../engine/drafts';
import { newRoomClientId, RoomsApi } from '../../../engine/endpoints/rooms';
import { EngineError } from '../../../engine/errors';
import { engineErrorText } from '../../../engine/errorTexts';
import type { RoomPerson } from '../../../engine/records/roomTypes';
import type { Attachment } from '../../../engine/records/types';
import { translate } from '../../../i18n/translate';
import { showToast } from '../../../shell/kit/ToastHost';
import { findRoom } from '../roomsStore';

const ownerLimitTexts = new Map([
  ['storage_full', 'В этой комнате больше нет места для файлов. Добавить его может {value0}.'],
  ['file_too_large', 'Файл больше, чем разрешено в этой комнате. Это может изменить {value0}.'],
]);

/**
 * Returns why a file could not be uploaded to the room. If only the owner of the room can change
 * that, the text names the owner.
 */
export function describeUploadError(error: unknown, people: RoomPerson[]): string {
  const owner = people.find(({ role }) => role === 'owner');
  const text = error instanceof EngineError && ownerLimitTexts.get(error.code ?? '');
  return text && owner && !owner.isMe
    ? translate(text, { value0: owner.name })
    : engineErrorText(error);
}

/** A file that will be sent with the next message of a room. */
interface DraftFile {
  uploadId: string;
  name: string;
  /** Set when the upload has finished. */
  uploaded?: Attachment;
}

/** The files for the next message of each room. */
export const roomFiles = createDrafts<DraftFile[]>({
  getKey: (roomId) => `tolva.r20a.draft.${roomId}.files`,
  empty: [],
  parse: (text) => parseDraftFiles(text).map((file) => ({ ...file, name: file.uploaded.name })),
  stringify: stringifyDraftFiles,
});

const updateFiles = (roomId: string, next: (files: DraftFile[]) => DraftFile[]): void =>
  roomFiles.set(roomId, next(roomFiles.get(roomId)));

export const removeRoomDraftFiles = (roomId: string, ids: string[]): void =>
  updateFiles(roomId, (files) => files.filter(({ uploadId }) => !ids.includes(uploadId)));

async function upload(roomId: string, file: File): Promise<void> {
  const uploadId = newRoomClientId();
  updateFiles(roomId, (files) => [...files, { uploadId, name: file.name }]);
  /** False if the user has removed the file or signed out during the upload. */
  const isStillNeeded = () => roomFiles.get(roomId).some((one) => one.uploadId === uploadId);
  try {
    const path = await RoomsApi.upload(roomId, file, uploadId);
    if (!isStillNeeded()) return;
    const uploaded: Attachment = { kind: 'file', name: file.name, path };
    updateFiles(roomId, (files) =>
      files.map((one) => (one.uploadId === uploadId ? { ...one, uploaded } : one)),
    );
  } catch (error) {
    if (!isStillNeeded()) return;
    removeRoomDraftFiles(roomId, [uploadId]);
    showToast(`${file.name}: ${describeUploadError(error, findRoom(roomId)?.people ?? [])}`);
  }
}

/** Uploads the files. They are sent with the next message. */
export const addRoomDraftFiles = (roomId: string, files: File[]): void => {
  for (const file of files) void upload(roomId, file);
};
