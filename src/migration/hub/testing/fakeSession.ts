/*
 * Builds the documents and sessions that tests of the import use in place of a real archive and
 * server. `agent` and `card` make the parts, `createDocument` wraps agents in a document with full
 * coverage, and `fakeSession` puts that document behind mocked functions. Each builder fills in
 * defaults, so a test names only what it is about.
 */
import { vi } from 'vitest';
import {
  MIGRATION_CATEGORIES,
  MIGRATION_FORMAT,
  type PassportCard,
} from '../../../engine/migration/migrationDocument';
import type { ImportSession, ReviewAgent, ReviewDocument } from '../../service/types';

export const noSecrets = { total_redacted: 0 } as ReviewDocument['redaction_report'];

/**
 * `more` is spread last and wins over the defaults, here as well as in `agent` and `fakeSession`.
 */
export const card = (id: string, more: Partial<PassportCard> = {}): PassportCard => ({
  id,
  category: 'fact',
  title: `Note ${id}`,
  body: `Note ${id}`,
  confidence: 'explicit',
  enabled: true,
  diff_state: 'new',
  source_refs: [],
  ...more,
});

/**
 * The id and the key are the name in lower case, so "Ada" becomes "ada". Agents in one document
 * need names that differ in more than case, or their ids collide.
 */
export const agent = (name: string, cards: PassportCard[] = [], more = {}): ReviewAgent => ({
  source_agent_id: name.toLowerCase(),
  key: name.toLowerCase(),
  name,
  skills: [],
  routines: [],
  connections: [],
  passport: { generated_at: 0, cards },
  archive_threads: [],
  ...more,
});

export const createDocument = (agents: ReviewAgent[]): ReviewDocument => ({
  format: MIGRATION_FORMAT,
  schema_version: 1,
  migration_id: 'm1',
  created_at: 0,
  source: { platform: 'claude_duet', channel: 'zip_archive', source_account: 'a' },
  coverage: {
    overall: 'complete',
    honest_label: '',
    categories: Object.fromEntries(
      MIGRATION_CATEGORIES.map((one) => [one, { status: 'complete', imported_count: 1 }]),
    ) as ReviewDocument['coverage']['categories'],
    missing_reasons: [],
  },
  redaction_report: noSecrets,
  agents,
});

/** Creates an import session for tests. `more` replaces some of its functions. */
export function fakeSession(agents: ReviewAgent[], more: Partial<ImportSession> = {}) {
  // All zeros, so a test that expects real counts must pass its own `commit` or `sync`.
  const counts = { added: 0, updated: 0, unchanged: 0, total_in_archive: 0 };
  // The bots of `commit` follow from `agents`, for example "bot-Ada" for "Ada", even if `more`
  // replaces the document.
  const session: ImportSession = {
    document: createDocument(agents),
    via: 'server',
    commit: vi.fn(async (disabled: ReadonlySet<string>) => ({
      bots: agents.map(({ name }) => ({ id: `bot-${name}`, name })),
      passport_saved: 0,
      passport_skipped: disabled.size,
      archive: counts,
      redaction_report: noSecrets,
      via: 'server' as const,
    })),
    sync: vi.fn(async () => ({ ...counts, via: 'server' as const })),
    estimateCloudBytes: vi.fn(async () => 1536),
    prepareCloud: vi.fn(async () => ({ cards: 1, messages: 2, strippedExcerpts: 0, bytes: 2048 })),
    sendCloud: vi.fn(async () => ({ added: 2, unchanged: 0, isRepeat: false })),
    close: vi.fn(),
    ...more,
  };
  return session;
}
