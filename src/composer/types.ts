import type { CanvasContext, CanvasPick } from '../content/sandbox/chatTexts';
import type { Attachment } from '../engine/records/types';
import type { Store } from '../engine/store';
import type { EngineState, QueuedFollowUp } from '../shell/engineState/types';
import type { WorkspaceStore } from '../shell/stores/types';
import type { Outbox } from './outbox/types';

export type { CanvasContext, CanvasPick as PickedElement };

/** A file chosen for the next message of a thread. */
export interface PendingAttachment {
  /** Also the idempotency key of the upload. */
  uploadId: string;
  file: File;
  status: 'uploading' | 'local' | 'ready';
  uploaded?: Attachment;
}

/** A chosen picture that the user draws on. */
export interface MarkupTarget {
  uploadId: string;
  file: File;
  /** Where the page finds a picture that only the engine still has. */
  address?: string;
  threadId: string;
}

/** What the user has written and chosen, by thread id. It stays while other threads are read. */
export interface ComposerValues {
  drafts: Record<string, string>;
  files: Record<string, PendingAttachment[]>;
  canvasContexts: Record<string, CanvasContext>;
  pickedElements: Record<string, CanvasPick>;
  worksUntilDone: boolean;
  isUploading: boolean;
  /** A new object for each message that leaves the composer. */
  lastSent: { threadId: string } | null;
  /** Why files are missing from the next message of a thread. */
  attachmentError: { threadId: string; text: string } | null;
  queueError: string | null;
}

export type ComposerState = Store<ComposerValues>;

/** Why a message cannot go out now, also while the connection is fine. */
export interface SendGate {
  hasNoModel: boolean;
  isStarterBlocked: boolean;
}

/** The stores and verbs that the whole input side shares. The object never changes. */
export interface ComposerParts {
  engine: EngineState;
  workspaceStore: WorkspaceStore;
  outbox: Outbox;
  composer: ComposerState;
  readGate: () => SendGate;
  /** The feed goes to its end and stays there. */
  pinFeed: () => void;
  /** Stores the draft of a thread on this device at once, or this text in its place. */
  keepDraft: (threadId: string, text?: string) => void;
}

export interface Attachments {
  /**
   * Adds files to the current thread, or to the given one, and uploads them. Answers whether at
   * least one was taken.
   */
  attach(files: Iterable<File>, threadId?: string): Promise<boolean>;
  remove(threadId: string, uploadId: string): void;
  pasteFromClipboard(): Promise<void>;
}

/** What stood in the field when the user sent it. */
export interface Pressed {
  botId: string;
  threadId: string;
  draft: string;
}

export interface Sending {
  /** Sends the draft and files of the current thread, or of the one where the user has pressed Enter
   * before this part of the page had come. */
  submit(pressed?: Pressed): Promise<void>;
  /** Sends a text past the draft; answers whether it went out or waits in the outbox. */
  quickSend(text: string): Promise<boolean>;
  /** Takes a waiting follow-up back into the draft, unless it has just gone out. */
  editQueued(item: QueuedFollowUp): Promise<boolean>;
}
