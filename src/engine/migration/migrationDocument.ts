import type { RedactionReport } from './redaction';
import type { ShortenedPart } from './shortenedParts';

/**
 * The common format for agents that are imported from any source. Documents are sent and stored
 * as JSON, so names and values must not change.
 */
export const MIGRATION_FORMAT = 'tolva.migration/v1';
/** Limit for all threads and agents of one export. Later messages are left out. */
export const MAX_ARCHIVE_MESSAGES = 200_000;

/**
 * The maximum length of a file's text in a chat, in characters. Longer texts would slow down the
 * chat and the search.
 */
export const MAX_FILE_TEXT = 100_000;

export const PLATFORM_LABELS = {
  grok_bot: 'Grok Bot',
  claude_duet: 'Claude',
  chatgpt_dots: 'ChatGPT',
  muse_spark: 'Muse',
  custom_other: 'Tolva',
  openkova_local: 'Kova',
} as const;
export type ImportPlatform = keyof typeof PLATFORM_LABELS;

export const MIGRATION_CATEGORIES = [
  'profile',
  'memory',
  'history',
  'attachments',
  'skills',
  'routines',
  'connections',
  'teams',
] as const;
export type MigrationCategory = (typeof MIGRATION_CATEGORIES)[number];
export type CoverageStatus = 'complete' | 'partial' | 'unavailable';

export interface CategoryCoverage {
  status: CoverageStatus;
  imported_count: number;
  source_reported_count?: number;
  note?: string;
  /** `zero_in_source` and `total` are set only by the engine. */
  zero_in_source?: boolean;
  total?: number;
}

export interface MissingReason {
  category: MigrationCategory;
  code:
    | 'requires_second_step'
    | 'binary_omitted_in_export'
    | 'platform_does_not_export'
    | 'cloud_vm_locked';
  message: string;
  recommended_action?: string;
}

export interface MigrationSource {
  platform: ImportPlatform;
  channel: 'zip_archive' | 'prompt_export' | 'local_cache' | 'mcp_push';
  source_account: string;
  exporter_version?: string;
}

export interface MessageDedup {
  source_account: string;
  source_agent: string;
  source_thread: string;
  /** Empty if the source has no id for the message. */
  source_message_id: string;
  fallback_hash: string;
}

export interface ArchiveAttachment {
  source_id: string;
  name: string;
  mime?: string;
  size_bytes?: number;
  status: 'imported' | 'metadata_only' | 'redacted_refused';
  /** The text of the file, if the source has stored it. */
  text?: string;
}

export type ArchiveRole = 'user' | 'assistant' | 'system_event';

export interface ArchiveMessage {
  dedup: MessageDedup;
  role: ArchiveRole;
  at: number;
  parent_source_id: string | null;
  text: string;
  revisions: { version: number; observed_at: number; text: string; content_hash: string }[];
  attachments?: ArchiveAttachment[];
  branch_id?: string | null;
}

export interface ArchiveThread {
  source_thread_id: string;
  title: string;
  created_at?: number;
  updated_at?: number;
  archive_only: true;
  inject_into_prompt: false;
  messages: ArchiveMessage[];
}

export type CardCategory = 'fact' | 'decision' | 'project' | 'style' | 'handover';

export interface SourceRef {
  source_thread: string;
  source_message_id: string;
  ts?: number;
  excerpt: string;
}

/** Something that the agent has to remember. The user reviews it before the import. */
export interface PassportCard {
  id: string;
  category: CardCategory;
  title: string;
  body: string;
  /**
   * "explicit": the source had stored it as memory. "extracted": it was found in a chat message.
   */
  confidence: 'explicit' | 'extracted';
  enabled: boolean;
  diff_state: 'new' | 'updated' | 'unchanged';
  /** The beginning of the earlier text of a changed card. */
  existing_body?: string;
  source_refs: SourceRef[];
}

export interface ImportedSkill {
  name: string;
  description: string;
  instructions: string;
  /** Set if the skill is a document, or a part of a long one. */
  file_name?: string;
  /** When the document was added at the source. */
  created_at?: number;
}

export interface ImportedRoutine {
  key: string;
  name: string;
  prompt: string;
  schedule_cron?: string;
  timezone?: string;
  trigger_kind: 'schedule' | 'event_note_only';
  paused: true;
}

export interface ImportedConnection {
  source_id: string;
  name: string;
  kind: 'mcp' | 'aggregator' | 'oauth_app' | 'unknown';
  mcp_url?: string;
  transport?: 'sse' | 'http';
  header_names?: string[];
  auth_status: string;
  connector_hub_match?: unknown;
}

export interface MigrationAgent {
  source_agent_id: string;
  /** Identifies the agent in a package. If it is empty, it is derived from the name. */
  key: string;
  name: string;
  title?: string;
  description?: string;
  soul?: string;
  skills: ImportedSkill[];
  routines: ImportedRoutine[];
  connections: ImportedConnection[];
  passport: {
    generated_at: number;
    cards: PassportCard[];
    /** True if the engine has compared the cards with those that the bot has received before. */
    is_compared?: boolean;
  };
  archive_threads: ArchiveThread[];
  /** The texts of the agent that the document has only in part. */
  shortened?: ShortenedPart[];
  /** Set only by the engine. */
  pages?: unknown[];
}

export interface MigrationDocument {
  format: typeof MIGRATION_FORMAT;
  schema_version: 1;
  migration_id: string;
  created_at: number;
  source: MigrationSource;
  coverage: {
    overall: CoverageStatus;
    honest_label: string;
    categories: Record<MigrationCategory, CategoryCoverage>;
    missing_reasons: MissingReason[];
  };
  redaction_report: RedactionReport;
  agents: MigrationAgent[];
  team_graph?: unknown;
  openkova_package_v2?: Record<string, unknown>;
  cloud_transfer?: unknown;
}

export function isMigrationDocument(value: unknown): value is MigrationDocument {
  const record = value as Partial<MigrationDocument> | null;
  return (
    typeof record === 'object' &&
    record?.format === MIGRATION_FORMAT &&
    Array.isArray(record.agents)
  );
}
