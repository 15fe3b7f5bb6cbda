import { deviceStorage, readJson } from './deviceStorage';
import { asRecord, collect, nonEmptyText } from './records/coerce';
import { readAttachment } from './records/message';
import type { Attachment } from './records/types';

interface WaitingFile {
  uploadId: string;
  /** Since the engine has it. */
  uploaded?: Attachment;
}

/** The files that wait beside a draft on this device. */
export const readKeptFiles = (key: string): Required<WaitingFile>[] =>
  collect(readJson(deviceStorage, key), (item) => {
    const uploadId = nonEmptyText(asRecord(item).uploadId);
    const uploaded = readAttachment(asRecord(item).uploaded);
    return uploadId && uploaded ? { uploadId, uploaded } : null;
  });

/** Of what is still on its way to the engine, a later page would have only the name. */
export function keepFilesAt(key: string, files: WaitingFile[]): void {
  const stored = files.flatMap(({ uploadId, uploaded }) =>
    uploaded ? { uploadId, uploaded } : [],
  );
  if (stored.length > 0) deviceStorage.write(key, JSON.stringify(stored));
  else deviceStorage.remove(key);
}
