import { isRecord } from '../records/coerce';
import { buildArchiveMessage, categoryCoverage, LOCAL_ACCOUNT } from './buildDocument';
import {
  type ArchiveMessage,
  type ArchiveThread,
  type ImportedConnection,
  type ImportedRoutine,
  type ImportedSkill,
  type ImportPlatform,
  isMigrationDocument,
  MIGRATION_CATEGORIES,
  type MigrationAgent,
  type MigrationDocument,
  type PassportCard,
  PLATFORM_LABELS,
} from './migrationDocument';
import { toMilliseconds } from './parseExportTime';
import { mergeRedactionReports, redactMigrationDocument } from './redaction';
import { readShortenedParts } from './shortenedParts';

const listOf = <Item>(value: unknown): Item[] =>
  (Array.isArray(value) ? value.filter(isRecord) : []) as Item[];
const textOf = (value: unknown, fallback = ''): string =>
  typeof value === 'string' && value ? value : fallback;
const timeOf = (value: unknown): number => (typeof value === 'number' ? toMilliseconds(value) : 0);

const roles = ['user', 'assistant', 'system_event'] as const;

/**
 * Reads a message. The keys that identify it are computed again, because those in a document from
 * an unknown source may be wrong.
 */
function readMessage(value: ArchiveMessage, thread: string, agent: string): ArchiveMessage {
  const { source_account, source_message_id } = isRecord(value.dedup) ? value.dedup : {};
  const attachments = listOf<NonNullable<ArchiveMessage['attachments']>[number]>(value.attachments);
  return buildArchiveMessage({
    source_account: textOf(source_account, LOCAL_ACCOUNT),
    source_agent: agent,
    source_thread: thread,
    source_message_id: textOf(source_message_id),
    role: roles.find((role) => role === value.role) ?? 'system_event',
    at: timeOf(value.at),
    text: textOf(value.text),
    parent: textOf(value.parent_source_id),
    attachments,
    branch: value.branch_id === undefined ? undefined : textOf(value.branch_id),
  });
}

/** Reads the messages of a chat, except empty ones. */
export const readMessages = (values: unknown, thread: string, agent: string): ArchiveMessage[] =>
  listOf<ArchiveMessage>(values)
    .map((one) => readMessage(one, thread, agent))
    .filter(({ text, attachments }) => text.trim() || attachments);

export function readThread(value: unknown, agent: string): ArchiveThread | null {
  if (!isRecord(value)) return null;
  const id = textOf(value.source_thread_id);
  const [created_at, updated_at] = [timeOf(value.created_at), timeOf(value.updated_at)];
  return {
    source_thread_id: id,
    title: textOf(value.title, '—').slice(0, 200),
    ...(created_at && { created_at }),
    ...(updated_at && { updated_at }),
    archive_only: true,
    inject_into_prompt: false,
    messages: readMessages(value.messages, id, agent),
  };
}

export const readSkill = (skill: ImportedSkill): ImportedSkill => ({
  ...skill,
  name: textOf(skill.name),
  description: textOf(skill.description),
  instructions: textOf(skill.instructions),
  ...(skill.file_name !== undefined && { file_name: textOf(skill.file_name) }),
});

const readRoutine = (routine: ImportedRoutine, at: number): ImportedRoutine => ({
  ...routine,
  key: textOf(routine.key, `routine-${at + 1}`),
  name: textOf(routine.name),
  prompt: textOf(routine.prompt),
});

function readConnection(connection: ImportedConnection, at: number): ImportedConnection {
  const source_id = textOf(connection.source_id, `connection-${at + 1}`);
  return { ...connection, source_id, name: textOf(connection.name, source_id) };
}

const readCard = (card: PassportCard): PassportCard => ({
  ...card,
  source_refs: listOf(card.source_refs),
});

function readAgent(value: MigrationAgent, at: number): MigrationAgent {
  const passport: MigrationAgent['passport'] = isRecord(value.passport)
    ? value.passport
    : { generated_at: 0, cards: [] };
  const cards = listOf<MigrationAgent['passport']['cards'][number]>(passport.cards);
  const id = textOf(value.source_agent_id, `agent-${at + 1}`);
  return {
    ...value,
    source_agent_id: id,
    key: textOf(value.key),
    name: textOf(value.name, id).slice(0, 100),
    ...(value.soul !== undefined && { soul: textOf(value.soul) }),
    skills: listOf<ImportedSkill>(value.skills).map(readSkill),
    routines: listOf<ImportedRoutine>(value.routines).map(readRoutine),
    connections: listOf<ImportedConnection>(value.connections).map(readConnection),
    passport: {
      generated_at: timeOf(passport.generated_at),
      cards: cards
        .filter(({ id, title, body }) => textOf(id) && textOf(title) && typeof body === 'string')
        .map(readCard),
      ...(passport.is_compared === true && { is_compared: true }),
    },
    archive_threads: Array.isArray(value.archive_threads) ? value.archive_threads : [],
    ...(value.shortened !== undefined && { shortened: readShortenedParts(value.shortened) }),
  };
}

/**
 * Reads a document from any source and fills in missing fields. Returns null for other values.
 * Its chats stay unchanged, for `readThread`.
 */
export function readMigrationDocument(value: unknown): MigrationDocument | null {
  if (!isMigrationDocument(value)) return null;
  const { source, coverage, redaction_report: report } = value as Partial<MigrationDocument>;
  const platform = textOf(source?.platform) as ImportPlatform;
  const categories = MIGRATION_CATEGORIES.map((name) => {
    const category = coverage?.categories?.[name];
    return [name, isRecord(category) ? category : categoryCoverage('unavailable', 0)];
  });
  return {
    ...value,
    migration_id: textOf(value.migration_id),
    source: {
      ...source,
      channel: textOf(source?.channel, 'prompt_export') as MigrationDocument['source']['channel'],
      platform: Object.hasOwn(PLATFORM_LABELS, platform) ? platform : 'custom_other',
      source_account: textOf(source?.source_account, LOCAL_ACCOUNT),
    },
    coverage: {
      overall: coverage?.overall ?? 'partial',
      honest_label: textOf(coverage?.honest_label),
      categories: Object.fromEntries(categories),
      missing_reasons: listOf(coverage?.missing_reasons),
    },
    redaction_report: mergeRedactionReports(isRecord(report) ? report : null),
    agents: listOf<MigrationAgent>(value.agents).map(readAgent),
  };
}

/**
 * Like `readMigrationDocument`, but also reads the chats. Secrets are removed first, so that they
 * are neither counted nor hashed.
 */
export function readDocumentWithChats(value: MigrationDocument): MigrationDocument {
  const document = readMigrationDocument(redactMigrationDocument(value)) as MigrationDocument;
  for (const agent of document.agents) {
    agent.archive_threads = agent.archive_threads.flatMap((thread) => {
      const read = readThread(thread, agent.source_agent_id);
      return read?.messages.length ? read : [];
    });
  }
  return document;
}
