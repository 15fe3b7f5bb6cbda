import type { CanvasContext, CanvasPick } from '../content/sandbox/chatTexts';
import type { Attachment } from '../engine/records/types';
import type { Store } from '../engine/store';
import type { EngineState } from '../shell/engineState/types';
import type { WorkspaceStore } from '../shell/stores/types';
import type { createAttachments } from './createAttachments';
import type { createSending } from './createSending';
import type { Outbox } from './outbox/types';

export type { CanvasContext, CanvasPick as PickedElement };

export interface PendingAttachment {
  /** Identifies the upload, also in retries, so that the engine stores the file only once. */
  uploadId: string;
  file: File;
  status: 'uploading' | 'local' | 'ready';
  uploaded?: Attachment;
}

/** The attached image that the user draws on. */
export interface MarkupTarget {
  uploadId: string;
  file: File;
  /** The URL of an image that only the engine has. */
  url?: string;
  threadId: string;
}

/** The drafts and attachments, by thread id. They are kept while the user reads other threads. */
export interface ComposerValues {
  drafts: Record<string, string>;
  files: Record<string, PendingAttachment[]>;
  canvasContexts: Record<string, CanvasContext>;
  pickedElements: Record<string, CanvasPick>;
  worksUntilDone: boolean;
  /** A new object for each sent message, so that a dictation detects that the draft was sent. */
  lastSent: { threadId: string } | null;
  /** The reason why an attachment is missing from the next message. */
  attachmentError: { threadId: string; text: string } | null;
  queueError: string | null;
}

export type ComposerState = Store<ComposerValues>;

/** The reasons why the user cannot send a message although the connection works. */
export interface SendGate {
  hasNoModel: boolean;
  isStarterBlocked: boolean;
}

/** The stores and functions that all parts of the composer share. The object never changes. */
export interface ComposerParts {
  engine: EngineState;
  workspaceStore: WorkspaceStore;
  outbox: Outbox;
  composer: ComposerState;
  readGate: () => SendGate;
  /** Scrolls the feed to its end and keeps it there. */
  scrollFeedToEnd: () => void;
}

export type Attachments = ReturnType<typeof createAttachments>;

/** The draft at the moment when the user pressed Enter. */
export interface SubmittedDraft {
  botId: string;
  threadId: string;
  draft: string;
}

export type Sending = ReturnType<typeof createSending>;
