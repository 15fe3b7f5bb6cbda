import type { Attachment } from '../../engine/records/types';

export interface OutboxAttachment {
  uploadId: string;
  name: string;
  type: string;
  size: number;
  lastModified: number;
  /** Empty once the file is uploaded. */
  blob: Blob;
  uploaded?: Attachment;
}

/** A message that waits on this device until the engine is reachable. */
export interface OutboxItem {
  /** Messages are sent in ascending order of their ids. */
  id: number;
  sendId: string;
  botId: string;
  threadId: string;
  text: string;
  createdAt: number;
  status: 'queued' | 'sending' | 'failed';
  attempts: number;
  nextAttemptAt: number;
  lastError: string | null;
  /** Whether another attempt can't succeed, because the access to a lent bot has ended. */
  isRefused?: boolean;
  attachments: OutboxAttachment[];
  /** The id of the message that this one replies to. */
  replyToId?: string;
  /** The author's account, if the session has one. */
  accountId?: string;
}

export type OutboxInput = Pick<OutboxItem, 'botId' | 'threadId' | 'text'> & Partial<OutboxItem>;

export interface OutboxFlushReport {
  sent: string[];
  deferred: number;
  failed: number;
  nextAttemptAt: number | null;
  temporaryFailure: boolean;
}

export interface OutboxValues {
  items: OutboxItem[];
  ready: boolean;
  storeError: boolean;
  /** New messages wait on this device, even if the browser itself is online. */
  offline: boolean;
  localReconnecting: boolean;
  browserOnline: boolean;
  /** All messages that can still be sent, also after a failure. */
  queuedCount: number;
  pendingCount: number;
  flushing: boolean;
}

/** Read it with `useStore(outbox, (state) => state.offline)`. The object never changes. */
export interface Outbox {
  get(): OutboxValues;
  subscribe(listener: () => void): () => void;
  /**
   * Saves a copy of a message that is sent directly, so that it is not lost if the page closes
   * before the engine has answered. Returns false if the device could not store it.
   */
  saveInFlight(input: OutboxInput & { sendId: string }): boolean;
  /** `onStored` is called as soon as the message is stored on this device. */
  enqueue(input: OutboxInput, onStored?: () => void): Promise<OutboxItem>;
  retry(id: number): Promise<void>;
  cancel(id: number): Promise<void>;
  /** Removes messages that need no delivery any more. */
  acknowledge(sendIds: string[]): Promise<void>;
  flush(force?: boolean): Promise<OutboxFlushReport | null>;
  markNetworkError(): void;
}
