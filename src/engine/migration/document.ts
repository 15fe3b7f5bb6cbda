import type { RedactionReport } from './redaction';

/** The one record in which every way in hands over an agent. It travels as JSON, so its names and
 * values are a format that the engine and stored data know. */
export const MIGRATION_FORMAT = 'tolva.migration/v1';
/** Over all threads and agents of one export; later ones are left out. */
export const MAX_ARCHIVE_MESSAGES = 200_000;

/** Characters of a file that stands in a chat; a book would hold up all that lies around it. */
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
  /** Only the engine writes these two. */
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
  /** Empty when the source has none. */
  source_message_id: string;
  fallback_hash: string;
}

export interface ArchiveAttachment {
  source_id: string;
  name: string;
  mime?: string;
  size_bytes?: number;
  status: 'imported' | 'metadata_only' | 'redacted_refused';
  /** What the file says, where the source has kept that. */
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

/** Something that the agent shall remember, shown before it comes in. */
export interface PassportCard {
  id: string;
  category: CardCategory;
  title: string;
  body: string;
  /** Stated as memory by the source, or taken from something that was said in a chat. */
  confidence: 'explicit' | 'extracted';
  enabled: boolean;
  diff_state: 'new' | 'updated' | 'unchanged';
  existing_body?: string;
  source_refs: SourceRef[];
}

export interface ImportedSkill {
  name: string;
  description: string;
  instructions: string;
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
  /** May be empty; then it follows from the name. */
  key: string;
  name: string;
  title?: string;
  description?: string;
  soul?: string;
  skills: ImportedSkill[];
  routines: ImportedRoutine[];
  connections: ImportedConnection[];
  passport: { generated_at: number; cards: PassportCard[] };
  archive_threads: ArchiveThread[];
  /** Only the engine writes them. */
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
