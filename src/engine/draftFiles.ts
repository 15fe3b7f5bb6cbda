import { draftStorage, readJson } from './deviceStorage';
import { asRecord, collect, nonEmptyText } from './records/coerce';
import { readAttachment } from './records/message';
import type { Attachment } from './records/types';

interface DraftFile {
  uploadId: string;
  /** The file as the engine has stored it. Missing until the upload is complete. */
  uploaded?: Attachment;
}

/** Returns the uploaded files of a draft. */
export const readDraftFiles = (key: string): Required<DraftFile>[] =>
  collect(readJson(draftStorage, key), (item) => {
    const uploadId = nonEmptyText(asRecord(item).uploadId);
    const uploaded = readAttachment(asRecord(item).uploaded);
    return uploadId && uploaded ? { uploadId, uploaded } : null;
  });

/**
 * Stores only uploaded files. After a reload, nothing but the name would be left of an unfinished
 * upload.
 */
export function saveDraftFiles(key: string, files: DraftFile[]): void {
  const stored = files.flatMap(({ uploadId, uploaded }) =>
    uploaded ? { uploadId, uploaded } : [],
  );
  if (stored.length > 0) draftStorage.write(key, JSON.stringify(stored));
  else draftStorage.remove(key);
}
