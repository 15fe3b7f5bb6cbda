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

export interface Listener {
  /** Hears how many messages were read so far. */
  tell?: (messages: number) => void;
  /** Takes each finished chat, and gives what stands for it in the document. */
  keep?: (agentId: string, thread: ArchiveThread) => ArchiveThread;
}
const TELL_EVERY = 2000;

interface Head {
  id: string;
  title: string;
  createdAt: number;
  updatedAt: number;
}

interface Finish {
  exporter: string;
  /** By these the same export is known again. */
  ids: string[];
  agents: MigrationAgent[];
  categories: Record<MigrationCategory, CategoryCoverage>;
  reasons: MissingReason[];
  teamGraph?: unknown;
}

/** One archive on its way into a document, with everything that is counted on the way. */
export class Conversion {
  readonly counter = createRedactionCounter();
  readonly remembered = createRememberCollector();
  messages = 0;
  /** What found no room. */
  readonly left = { history: 0, memory: 0 };
  readonly files = { seen: 0, imported: 0, refused: 0 };

  constructor(
    readonly platform: ImportPlatform,
    readonly account: string,
    readonly now: number,
    private readonly listener: Listener = {},
  ) {}

  redact<Value>(value: Value, scope: SecretScope): Value {
    return redactImportSecrets(value, scope, this.counter, scope === 'connection');
  }

  /** Gives one after another without its secrets, and lets go of what was given: an export may fill
   * the memory by itself. */
  *take<Item>(items: Item[], scope: SecretScope): Generator<Item> {
    for (const item of items.splice(0).reverse().values()) items.push(item);
    for (let item = items.pop(); item !== undefined; item = items.pop()) {
      yield this.redact(item, scope);
    }
  }

  /** The same for items that are still being read. */
  async *each(items: AsyncIterable<unknown>, scope: SecretScope): AsyncGenerator<Json> {
    for await (const item of items) if (isRecord(item)) yield this.redact(item, scope);
  }

  openThread({ id, title, createdAt, updatedAt }: Head): ArchiveThread {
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

  /** What the source tells of a file, at best its text; the file itself is never in an export. */
  attach({ text, ...file }: Omit<ArchiveAttachment, 'status'>): ArchiveAttachment {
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

  /** Puts a message into the thread, unless it says nothing. */
  add(
    agent: MigrationAgent,
    thread: ArchiveThread,
    message: Omit<
      Parameters<typeof buildArchiveMessage>[0],
      'source_account' | 'source_agent' | 'source_thread'
    >,
    { isSaid = true } = {},
  ): boolean {
    if (!message.text.trim() && !message.attachments?.length) return false;
    if (this.messages >= MAX_ARCHIVE_MESSAGES) {
      this.left.history += 1;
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
    if (isSaid) this.remembered.add(agent.source_agent_id, built);
    if (this.messages % TELL_EVERY === 0) this.listener.tell?.(this.messages);
    return true;
  }

  /** Gives a finished chat to its agent, unless nothing was said in it. */
  close({ source_agent_id, archive_threads }: MigrationAgent, thread: ArchiveThread): void {
    if (thread.messages.length === 0) return;
    archive_threads.push(this.listener.keep?.(source_agent_id, thread) ?? thread);
  }

  addRemembered(agents: MigrationAgent[]): void {
    for (const { agent, card } of this.remembered.cards()) {
      const owner = agents.find(({ source_agent_id }) => source_agent_id === agent);
      if (owner) addPassportCard(owner, card);
    }
  }

  finish({ exporter, ids, agents, reasons, teamGraph, ...found }: Finish): MigrationDocument {
    const { history, memory } = found.categories;
    const categories = {
      ...found.categories,
      history: withSkippedItems(history, this.left.history),
      memory: withSkippedItems(memory, this.left.memory),
    };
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
