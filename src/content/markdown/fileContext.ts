import type { ComponentType } from 'react';
import type { BlobDownload } from '../../engine/client/core';
import type { Attachment } from '../../engine/records/types';

/** A link to a file on the user's computer that stood in a message. */
export interface FileLink {
  name: string;
  path: string;
}

/** Where the files that one message names come from. */
export interface FileLinkContext {
  threadId: string;
  messageId: string;
  download: (
    threadId: string,
    messageId: string,
    path: string,
    allowOutsideWorkspace?: boolean,
  ) => Promise<BlobDownload>;
  attachments: Attachment[];
}

export type FileChipComponent = ComponentType<{ context: FileLinkContext; link: FileLink }>;
