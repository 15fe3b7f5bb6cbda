import type { Attachment } from '../../engine/records/types';
import type { OutboxController } from './createOutbox';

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

/** A message on its way to the engine. The device keeps a copy until the engine has answered. */
export type InFlightMessage = OutboxInput & { sendId: string };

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
export type Outbox = Omit<OutboxController, 'start' | 'hideAfterSignOut'>;
