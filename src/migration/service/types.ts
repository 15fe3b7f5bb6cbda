import type { ImportContents } from '../../engine/migration/importContents';
import type { ArchiveCounts, ImportRecord } from '../../engine/migration/ledger';
import type {
  ArchiveThread,
  ImportPlatform,
  MigrationAgent,
  MigrationDocument,
} from '../../engine/migration/migrationDocument';
import type { RedactionReport } from '../../engine/migration/redaction';

/**
 * A chat without its messages. The messages of a large export stay in the worker, so that the
 * page remains responsive.
 */
type ReviewThread = Omit<ArchiveThread, 'messages'> & { message_count: number };
export type ReviewAgent = Omit<MigrationAgent, 'archive_threads'> & {
  archive_threads: ReviewThread[];
};
export type ReviewDocument = Omit<MigrationDocument, 'agents' | 'openkova_package_v2'> & {
  agents: ReviewAgent[];
};

/** Whether the engine ("server") or the page ("browser") processes the import. */
export type Via = 'browser' | 'server';

export interface ImportInput {
  file?: File;
  text?: string;
  platform: ImportPlatform;
  /** Identifies the account in the storage keys of the import ledger. */
  scope: string;
  /** Called with the number of messages that have been read so far. */
  onProgress?: (messages: number) => void;
  /** Aborts the import and frees the export. */
  signal?: AbortSignal;
}

export interface CreatedBot {
  id: string;
  name: string;
}

export interface ImportCommitResult {
  bots: CreatedBot[];
  /**
   * What each of these bots has received. Absent if the engine does not count it, as earlier
   * versions don't.
   */
  contents?: ImportContents[];
  passport_saved: number;
  passport_skipped: number;
  archive: ArchiveCounts;
  redaction_report: RedactionReport;
  via: Via;
  /** True if the chats are stored on this device, because the engine cannot store them yet. */
  isHistoryKept?: boolean;
}

export interface CloudTarget {
  account_id: string;
  workspace_label: string;
}

export interface CloudChoice {
  includePassport: boolean;
  threadIds: ReadonlySet<string>;
  /** The keys of the disabled memory cards, from `getCardKey`. */
  disabledCardIds: ReadonlySet<string>;
}

/** An export that was read and can be imported. The caller must close it. */
export interface ImportSession {
  readonly document: ReviewDocument;
  readonly via: Via;
  /** `disabled` contains the keys of the disabled memory cards, from `getCardKey`. */
  commit(
    disabled: ReadonlySet<string>,
    importTeam: (document: object) => Promise<{ bots: CreatedBot[] }>,
  ): Promise<ImportCommitResult>;
  /** Adds the messages that an earlier import of the same agent does not have. */
  sync(record?: ImportRecord): Promise<ArchiveCounts & { via: Via }>;
  estimateCloudBytes(agentId: string, choice: CloudChoice, target: CloudTarget): Promise<number>;
  prepareCloud(
    agentId: string,
    choice: CloudChoice,
    target: CloudTarget,
  ): Promise<{ cards: number; messages: number; strippedExcerpts: number; bytes: number }>;
  /** Returns null if the engine cannot copy agents to the cloud. */
  sendCloud(
    agentId: string,
    choice: CloudChoice,
    target: CloudTarget,
  ): Promise<{ added: number; unchanged: number; isRepeat: boolean } | null>;
  close(): void;
}
