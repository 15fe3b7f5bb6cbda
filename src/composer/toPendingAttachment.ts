import type { Attachment } from '../engine/records/types';
import type { PendingAttachment } from './types';

/** Converts a file that the engine already has back into an attachment of the composer. */
export const toPendingAttachment = (uploaded: Attachment, uploadId: string): PendingAttachment => ({
  uploadId,
  file: new File([], uploaded.name, { type: uploaded.mime }),
  status: 'ready',
  uploaded,
});
