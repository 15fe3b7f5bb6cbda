import {
  addPassportCard,
  buildArchiveMessage,
  migrationId,
  overallCoverage,
} from '../../engine/migration/buildDocument';
import { withSkippedItems } from '../../engine/migration/coverage';
import type { Json } from '../../engine/migration/fields';
import {
  type ArchiveAttachment,
  type ArchiveThread,
  type CategoryCoverage,
  type ImportPlatform,
  MAX_ARCHIVE_MESSAGES,
  MAX_FILE_TEXT,
  MIGRATION_FORMAT,
  type MigrationAgent,
  type MigrationCategory,
  type MigrationDocument,
  type MissingReason,
} from '../../engine/migration/migrationDocument';
import { createRememberCollector } from '../../engine/migration/passport';
import {
  createRedactionCounter,
  isSecretFileName,
  redactImportSecrets,
  type SecretScope,
} from '../../engine/migration/redaction';
import { collapseText, cutText } from '../../engine/migration/text';
import { isRecord } from '../../engine/records/coerce';
import { translate } from '../../i18n/translate';

export interface ConversionListener {
  /** Called with the number of messages that have been read so far. */
  onProgress?: (messages: number) => void;
  /**
   * Called with each finished thread. Returns a shorter version that the document contains in its
   * place, so that a large export fits into memory.
   */
  onThread?: (agentId: string, thread: ArchiveThread) => ArchiveThread;
}
const PROGRESS_INTERVAL = 2000;

interface ThreadHeader {
  id: string;
  title: string;
  createdAt: number;
  updatedAt: number;
}

interface ConversionResult {
  exporter: string;
  /** The ids of the exported agents. By them, a later import recognizes the same export. */
  ids: string[];
  agents: MigrationAgent[];
  categories: Record<MigrationCategory, CategoryCoverage>;
  reasons: MissingReason[];
  teamGraph?: unknown;
}

/**
 * Collects the content of an export archive and its statistics, and builds the migration
 * document.
 */
export class Conversion {
  readonly counter = createRedactionCounter();
  readonly memoryCollector = createRememberCollector();
  messages = 0;
  /** The number of messages that were left out because they exceed the limit. */
  private skippedMessages = 0;
  readonly files = { seen: 0, imported: 0, refused: 0 };

  constructor(
    readonly platform: ImportPlatform,
    readonly account: string,
    readonly now: number,
    private readonly listener: ConversionListener = {},
  ) {}

  redact<Value>(value: Value, scope: SecretScope): Value {
    return redactImportSecrets(value, scope, this.counter, scope === 'connection');
  }

  /**
   * Yields the items one by one with their secrets removed. It also takes them out of the list,
   * because a large export could fill the memory.
   */
  *redactItems<Item>(items: Item[], scope: SecretScope): Generator<Item> {
    for (const item of items.splice(0).reverse().values()) items.push(item);
    for (let item = items.pop(); item !== undefined; item = items.pop()) {
      yield this.redact(item, scope);
    }
  }

  /** Like `redactItems`, for items that are still being read. */
  async *redactStream(items: AsyncIterable<unknown>, scope: SecretScope): AsyncGenerator<Json> {
    for await (const item of items) if (isRecord(item)) yield this.redact(item, scope);
  }

  openThread({ id, title, createdAt, updatedAt }: ThreadHeader): ArchiveThread {
    return {
      source_thread_id: id,
      title: cutText(collapseText(title), 200) || translate('mig.untitled_chat'),
      ...(createdAt && { created_at: createdAt }),
      ...(updatedAt && { updated_at: updatedAt }),
      archive_only: true,
      inject_into_prompt: false,
      messages: [],
    };
  }

  /**
   * Describes a file that was attached to a message. Exports may contain its text, but never the
   * file itself.
   */
  buildAttachment({ text, ...file }: Omit<ArchiveAttachment, 'status'>): ArchiveAttachment {
    const isRefused = isSecretFileName(file.name);
    this.files.seen += 1;
    if (this.messages >= MAX_ARCHIVE_MESSAGES) return { ...file, status: 'metadata_only' };
    if (isRefused) this.files.refused += 1;
    else if (text && text.length <= MAX_FILE_TEXT) this.files.imported += 1;
    const name = cutText(file.name, 200);
    if (isRefused) return { ...file, name, status: 'redacted_refused' };
    return text
      ? { ...file, name, status: 'imported', text }
      : { ...file, name, status: 'metadata_only' };
  }

  /** Adds a message to the thread. Returns false if the message is empty or exceeds the limit. */
  addMessage(
    agent: MigrationAgent,
    thread: ArchiveThread,
    message: Omit<
      Parameters<typeof buildArchiveMessage>[0],
      'source_account' | 'source_agent' | 'source_thread'
    >,
    { canRemember = true } = {},
  ): boolean {
    if (!message.text.trim() && !message.attachments?.length) return false;
    if (this.messages >= MAX_ARCHIVE_MESSAGES) {
      this.skippedMessages += 1;
      return false;
    }
    const built = buildArchiveMessage({
      ...message,
      at: message.at || thread.created_at || this.now,
      source_account: this.account,
      source_agent: agent.source_agent_id,
      source_thread: thread.source_thread_id,
    });
    thread.messages.push(built);
    this.messages += 1;
    if (canRemember) this.memoryCollector.add(agent.source_agent_id, built);
    if (this.messages % PROGRESS_INTERVAL === 0) this.listener.onProgress?.(this.messages);
    return true;
  }

  /** Adds a finished thread to its agent, unless the thread is empty. */
  addThread({ source_agent_id, archive_threads }: MigrationAgent, thread: ArchiveThread): void {
    if (thread.messages.length === 0) return;
    archive_threads.push(this.listener.onThread?.(source_agent_id, thread) ?? thread);
  }

  addRemembered(agents: MigrationAgent[]): void {
    for (const { agent, card } of this.memoryCollector.cards()) {
      const owner = agents.find(({ source_agent_id }) => source_agent_id === agent);
      if (owner) addPassportCard(owner, card);
    }
  }

  finish({
    exporter,
    ids,
    agents,
    reasons,
    teamGraph,
    ...result
  }: ConversionResult): MigrationDocument {
    const history = withSkippedItems(result.categories.history, this.skippedMessages);
    const categories = { ...result.categories, history };
    return {
      format: MIGRATION_FORMAT,
      schema_version: 1,
      migration_id: migrationId(this.account, this.platform, ids.join(',')),
      created_at: this.now,
      source: {
        platform: this.platform,
        channel: 'zip_archive',
        source_account: this.account,
        exporter_version: exporter,
      },
      coverage: {
        overall: overallCoverage(categories),
        honest_label: translate('mig.honest_label'),
        categories,
        missing_reasons: reasons,
      },
      redaction_report: this.counter.report(),
      agents,
      ...(teamGraph !== undefined && { team_graph: teamGraph }),
    };
  }
}

export const sortByTime = ({ messages }: ArchiveThread): void => {
  messages.sort((one, other) => one.at - other.at);
};
