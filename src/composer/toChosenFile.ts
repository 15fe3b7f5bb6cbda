import type { Attachment } from '../engine/records/types';
import type { PendingAttachment } from './types';

/** A file that the engine has already, as it was chosen once. */
export const toChosenFile = (uploaded: Attachment, uploadId: string): PendingAttachment => ({
  uploadId,
  file: new File([], uploaded.name, { type: uploaded.mime }),
  status: 'ready',
  uploaded,
});
