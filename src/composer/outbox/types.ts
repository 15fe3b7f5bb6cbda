import type { Attachment } from '../../engine/records/types';

export interface OutboxAttachment {
  uploadId: string;
  name: string;
  type: string;
  size: number;
  lastModified: number;
  /** Empty once the engine has the file. */
  blob: Blob;
  uploaded?: Attachment;
}

/** A message that waits on this device until the engine can be reached. */
export interface OutboxItem {
  /** Ascending ids are the order of delivery. */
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
  attachments: OutboxAttachment[];
  /** The message this one answers, taken when it was written. */
  replyToId?: string;
  /** Whose message it is, where the session tells it. */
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
  /** The chat behaves as offline. */
  offline: boolean;
  localReconnecting: boolean;
  browserOnline: boolean;
  queuedCount: number;
  pendingCount: number;
  flushing: boolean;
}

/** Read it with `useStore(outbox, (state) => state.offline)`. The object never changes. */
export interface Outbox {
  get(): OutboxValues;
  subscribe(listener: () => void): () => void;
  /** Holds a message that is being sent past the outbox, so that a page that ends meanwhile does
   * not take it along. Answers whether the device has it. */
  keep(input: OutboxInput & { sendId: string }): boolean;
  /** `onStored` is called in the moment in which the device has the message. */
  enqueue(input: OutboxInput, onStored?: () => void): Promise<OutboxItem>;
  retry(id: number): Promise<void>;
  cancel(id: number): Promise<void>;
  /** These messages need no delivery any more. */
  acknowledge(sendIds: string[]): Promise<void>;
  flush(force?: boolean): Promise<OutboxFlushReport | null>;
  markNetworkError(): void;
}
