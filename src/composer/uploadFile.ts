import type { RequestCore } from '../engine/client/requestCore';
import { uploadAttachment } from '../engine/endpoints/attachments';
import { engineErrorText } from '../engine/errorTexts';
import type { Attachment } from '../engine/records/types';
import { translate } from '../i18n/translate';

/** The file was moved, changed or deleted after it had been chosen, or it is a folder. */
export class UnreadableFileError extends Error {
  constructor(readonly fileName: string) {
    super(`${fileName} cannot be read`);
  }
}

export const unreadableFileText = (names: string) =>
  translate(
    'Не удалось прочитать: {value0}. Возможно, файл перемещён или удалён. Выберите его ещё раз.',
    {
      value0: names,
    },
  );

export const sendErrorText = (error: unknown) =>
  error instanceof UnreadableFileError
    ? unreadableFileText(error.fileName)
    : engineErrorText(error);

export async function isReadable(file: Blob): Promise<boolean> {
  try {
    await file.slice(0, 1).arrayBuffer();
    return true;
  } catch {
    return false;
  }
}

/**
 * Uploads a file. Browsers report an unreadable file as a network error, so a failed upload
 * checks the file: only a real network error can be retried.
 */
export async function uploadFile(
  client: RequestCore,
  file: File,
  uploadId: string,
): Promise<Attachment> {
  try {
    return await uploadAttachment(client, file, uploadId);
  } catch (error) {
    throw (await isReadable(file)) ? error : new UnreadableFileError(file.name);
  }
}
