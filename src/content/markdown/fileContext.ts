import type { ComponentType } from 'react';
import type { RequestCore } from '../../engine/client/requestCore';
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
  /** The way to the engine, which holds the file. */
  client: RequestCore;
  attachments: Attachment[];
}

export type FileChipComponent = ComponentType<{ context: FileLinkContext; link: FileLink }>;
