import type { ArchiveCounts, ImportRecord } from '../../engine/migration/ledger';
import type {
  ArchiveThread,
  ImportPlatform,
  MigrationAgent,
  MigrationDocument,
} from '../../engine/migration/migrationDocument';
import type { RedactionReport } from '../../engine/migration/redaction';

/** The document without the words of its chats. Those of an export of years stay in the worker that
 * has read them, so that the page stays smooth. */
type ReviewThread = Omit<ArchiveThread, 'messages'> & { message_count: number };
export type ReviewAgent = Omit<MigrationAgent, 'archive_threads'> & {
  archive_threads: ReviewThread[];
};
export type ReviewDocument = Omit<MigrationDocument, 'agents' | 'openkova_package_v2'> & {
  agents: ReviewAgent[];
};

/** Whether the engine has a migration service, or the page does its work. */
export type Via = 'browser' | 'server';

export interface ImportInput {
  file?: File;
  text?: string;
  platform: ImportPlatform;
  /** Keys what the device knows of earlier imports. */
  scope: string;
  /** Hears how many messages were read so far. */
  onProgress?: (messages: number) => void;
  /** Breaks off the reading; nothing of the export is left then. */
  signal?: AbortSignal;
}

export interface CreatedBot {
  id: string;
  name: string;
}

export interface ImportCommitResult {
  bots: CreatedBot[];
  passport_saved: number;
  passport_skipped: number;
  archive: ArchiveCounts;
  redaction_report: RedactionReport;
  via: Via;
  /** Whether the chats wait on this device, where the engine has no place for them. */
  isHistoryKept?: boolean;
}

export interface CloudTarget {
  account_id: string;
  workspace_label: string;
}

export interface CloudChoice {
  includePassport: boolean;
  threadIds: ReadonlySet<string>;
  disabledCardIds: ReadonlySet<string>;
}

/** An export that was read and waits for the user. Whoever opens one closes it. */
export interface ImportSession {
  readonly document: ReviewDocument;
  readonly via: Via;
  commit(
    disabled: ReadonlySet<string>,
    importTeam: (document: object) => Promise<{ bots: CreatedBot[] }>,
  ): Promise<ImportCommitResult>;
  /** Adds what this export has beyond an earlier one of the same agent. */
  sync(record?: ImportRecord): Promise<ArchiveCounts & { via: Via }>;
  estimateCloudBytes(agentId: string, choice: CloudChoice, target: CloudTarget): Promise<number>;
  prepareCloud(
    agentId: string,
    choice: CloudChoice,
    target: CloudTarget,
  ): Promise<{ cards: number; messages: number; strippedExcerpts: number; bytes: number }>;
  /** Null when the engine takes no moved agents. */
  sendCloud(
    agentId: string,
    choice: CloudChoice,
    target: CloudTarget,
  ): Promise<{ added: number; unchanged: number; isRepeat: boolean } | null>;
  close(): void;
}
