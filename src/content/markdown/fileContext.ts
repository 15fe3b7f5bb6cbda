import type { ComponentType } from 'react';
import type { RequestCore } from '../../engine/client/requestCore';
import type { Attachment } from '../../engine/records/types';

/** A link in a message to a file on the user's computer. */
export interface FileLink {
  name: string;
  path: string;
}

/** What file chips need to load the files that a message links to. */
export interface FileLinkContext {
  threadId: string;
  messageId: string;
  /** The client for requests to the engine, which reads the file. */
  client: RequestCore;
  attachments: Attachment[];
}

export type FileChipComponent = ComponentType<{ context: FileLinkContext; link: FileLink }>;
