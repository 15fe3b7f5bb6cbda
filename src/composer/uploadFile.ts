import type { RequestCore } from '../engine/client/requestCore';
import { uploadAttachment } from '../engine/endpoints/attachments';
import { engineErrorText } from '../engine/errorTexts';
import type { Attachment } from '../engine/records/types';
import { translate } from '../i18n/translate';

/** The file was moved, changed or deleted after it had been chosen, or is a folder. */
export class LostFileError extends Error {
  constructor(readonly fileName: string) {
    super(`${fileName} cannot be read`);
  }
}

export const lostFileText = (names: string) =>
  translate(
    'Не удалось прочитать: {value0}. Возможно, файл перемещён или удалён. Выберите его ещё раз.',
    {
      value0: names,
    },
  );

export const sendFailureText = (error: unknown) =>
  error instanceof LostFileError ? lostFileText(error.fileName) : engineErrorText(error);

export async function isReadable(file: Blob): Promise<boolean> {
  try {
    await file.slice(0, 1).arrayBuffer();
    return true;
  } catch {
    return false;
  }
}

/** A file that cannot be read fails like a lost connection. Tells them apart: only one may heal. */
export async function uploadFile(
  client: RequestCore,
  file: File,
  uploadId: string,
): Promise<Attachment> {
  try {
    return await uploadAttachment(client, file, uploadId);
  } catch (error) {
    throw (await isReadable(file)) ? error : new LostFileError(file.name);
  }
}
