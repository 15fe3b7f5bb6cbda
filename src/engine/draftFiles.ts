import { asRecord, collect, nonEmptyText, parseJson } from './records/coerce';
import { readAttachment } from './records/message';
import type { Attachment } from './records/types';

interface DraftFile {
  uploadId: string;
  /** The file as the engine has stored it. Missing until the upload is complete. */
  uploaded?: Attachment;
}

/** Reads the uploaded files of a stored draft. */
export const parseDraftFiles = (text: string): Required<DraftFile>[] =>
  collect(parseJson(text), (item) => {
    const uploadId = nonEmptyText(asRecord(item).uploadId);
    const uploaded = readAttachment(asRecord(item).uploaded);
    return uploadId && uploaded ? { uploadId, uploaded } : null;
  });

/**
 * Contains only uploaded files. After a reload, nothing but the name would be left of an unfinished
 * upload.
 */
export function stringifyDraftFiles(files: DraftFile[]): string {
  const uploaded = files.filter((file) => file.uploaded);
  return uploaded.length > 0
    ? JSON.stringify(uploaded.map(({ uploadId, uploaded }) => ({ uploadId, uploaded })))
    : '';
}
