/*
 * Holds one export in memory and turns it into the summaries and requests that the page asks for.
 * A call to open comes first: it reads the export, moves the messages into the chat store, offers
 * the rest to the engine for review and marks what differs from the ledger. The later steps work
 * from that held document and the same chat store, which puts the messages back when a request
 * body is built. A service that the engine lacks shows up as null, so callers must expect it.
 */
import {
  type ArchiveCounts,
  getRecordId,
  type ImportLedger,
  type ImportRecord,
  markPassportDiffs,
  parseImportLedger,
  recordInLedger,
  serializeLedger,
} from '../../engine/migration/ledger';
import type { MigrationDocument } from '../../engine/migration/migrationDocument';
import { readMigrationDocument } from '../../engine/migration/readDocument';
import { redactExceptChats } from '../../engine/migration/redactDocument';
import { mergeRedactionReports } from '../../engine/migration/redaction';
import { botsForAgents } from '../../engine/migration/teamGraph';
import type { CatalogueEntry } from '../converters/connectorMatch';
import { migrationToPackage } from '../converters/toPackage';
import { ChatStore } from './chatStore';
import { estimateCloudBytes, packForCloud } from './cloudEnvelope';
import { fetchImports } from './fetchImports';
import { jsonBody } from './jsonBody';
import type { BotHistory } from './keptHistory';
import { migrationFetch, orMissing } from './migrationFetch';
import { type ExportSource, finishMigrationDocument, readExport } from './readExport';
import type {
  CloudChoice,
  CloudTarget,
  CreatedBot,
  ImportCommitResult,
  ReviewDocument,
  Via,
} from './types';

export interface OpenInput extends ExportSource {
  /** What the device knows of earlier imports. */
  ledger: string | null;
  catalogue: CatalogueEntry[];
}

type Answer = Record<string, unknown>;
type CloudArguments = [agentId: string, choice: CloudChoice, target: CloudTarget];

/** What an engine leaves out did not happen. */
const numberOf = (value: unknown): number => Number(value) || 0;
/**
 * An absent answer gives zeros in all four fields. The default applies to undefined but not to
 * null, which is why sync tests its answer before it calls this.
 */
const countsOf = (answer: Answer = {}): ArchiveCounts => ({
  added: numberOf(answer.added),
  updated: numberOf(answer.updated),
  unchanged: numberOf(answer.unchanged),
  total_in_archive: numberOf(answer.total_in_archive),
});

/**
 * Null reads as an empty list, and so does text that is not JSON or not an array. Entries that are
 * not strings are dropped: ["a", 1] gives just "a".
 */
function readKeys(text: string | null): string[] {
  try {
    const list: unknown = JSON.parse(text ?? '[]');
    return Array.isArray(list) ? list.filter((one) => typeof one === 'string') : [];
  } catch {
    return [];
  }
}

/** One export with all of its chats, in the worker that has read it. Only what is small crosses to
 * the page, and what the device keeps comes from there and goes back as text. */
export class ImportWork {
  /**
   * Assigned in open only after its awaited steps, so a read that fails leaves this as it was.
   */
  private held: MigrationDocument | null = null;
  private readonly chats = new ChatStore();

  constructor(private readonly tell: (messages: number) => void) {}

  /**
   * The other methods reach the document through here, so a call made before open has finished
   * throws instead of sending something empty.
   */
  private get document(): MigrationDocument {
    if (!this.held) throw new Error('Nothing was read.');
    return this.held;
  }

  /**
   * The order matters. Messages leave the document before it is redacted and reviewed, and deleted
   * bots leave the ledger before the differences are marked, or their agents would be compared
   * with memory that no longer exists.
   */
  async open({ ledger, catalogue, ...source }: OpenInput) {
    const { tell, chats } = this;
    // Bound because it is handed over as a bare function and would lose its store otherwise.
    const keep = chats.keep.bind(chats);
    const read = await readExport(source, { tell, keep });
    for (const { source_agent_id, archive_threads } of read.agents) {
      for (const [at, thread] of archive_threads.entries()) {
        // A thread without messages stays as it is. The reader was given the same function, and
        // storing an emptied thread a second time would register it with no messages.
        if (thread.messages.length > 0) archive_threads[at] = keep(source_agent_id, thread);
      }
    }
    const own = redactExceptChats(read);
    // The chats were redacted while they were stored, so what was found there has to be merged
    // into the document's own report.
    own.redaction_report = mergeRedactionReports(own.redaction_report, chats.report());
    const reviewed = await this.review(own, source.platform);
    const document = reviewed ?? own;
    finishMigrationDocument(document, catalogue);
    const known = parseImportLedger(ledger);
    // Without a review the ledger is compared just as the device supplied it.
    if (reviewed) await this.forgetDeleted(known);
    this.held = markPassportDiffs(document, known);
    const via: Via = reviewed ? 'server' : 'browser';
    return { document: this.describe(), via };
  }

  /** Null when the engine reviews nothing. The chats need not come back. */
  private async review(own: MigrationDocument, platform: string) {
    const call = { document: own, platform, channel: 'reviewed_document' };
    const headers = { prefer: 'return=minimal' };
    const body = jsonBody(call, this.chats);
    const answer = await orMissing(migrationFetch('/preview', { body, headers }));
    const reviewed = readMigrationDocument(answer);
    if (!reviewed) return null;
    // Hands the very same thread objects to the reviewed agents, matched by id. The chat store
    // looks messages up by object, not by thread id, so threads rebuilt from the answer would have
    // none. An agent that only the answer contains gets an empty list.
    const chats = new Map(own.agents.map((one) => [one.source_agent_id, one.archive_threads]));
    for (const agent of reviewed.agents) {
      agent.archive_threads = chats.get(agent.source_agent_id) ?? [];
    }
    return redactExceptChats(reviewed);
  }

  /** An agent whose bot was deleted since begins anew, with all of its memory. */
  private async forgetDeleted({ agents }: ImportLedger): Promise<void> {
    // A failed request must not look like an empty list, which would remove every agent from the
    // ledger. Null leaves the ledger untouched.
    const imports = await fetchImports().catch(() => null);
    if (!imports) return;
    // The ledger's agents are keyed by record id and deleted in place. With r1 and r2 in the
    // ledger and only r1 reported, r2 goes.
    const here = new Set(imports.map(({ record_id }) => record_id));
    for (const id of Object.keys(agents)) if (!here.has(id)) delete agents[id];
  }

  /**
   * The held threads are empty, so their message counts come from the chat store.
   */
  private describe(): ReviewDocument {
    const { openkova_package_v2: _, agents, ...rest } = this.document;
    return {
      ...rest,
      agents: agents.map((agent) => ({
        ...agent,
        archive_threads: agent.archive_threads.map((thread) => {
          const { messages: _, ...head } = thread;
          return { ...head, message_count: this.chats.count(thread) };
        }),
      })),
    };
  }

  /** What the user has switched holds, whatever is known of a card from before. */
  private choose(disabled: ReadonlySet<string>): MigrationDocument {
    // This changes the cards of the held document itself, so a later sync sends the choice made by
    // the last send or pack.
    for (const { passport } of this.document.agents) {
      for (const card of passport.cards) card.enabled = !disabled.has(card.id);
    }
    return redactExceptChats(this.document);
  }

  /** Null when the engine has no such service. */
  async send(disabled: ReadonlySet<string>): Promise<Omit<ImportCommitResult, 'via'> | null> {
    const document = this.choose(disabled);
    // The set is spread into an array because JSON would turn a Set into an empty object.
    const body = jsonBody({ document, disabled_card_ids: [...disabled] }, this.chats);
    const answer = await orMissing(migrationFetch('/import', { body, isWriting: true }));
    if (!answer) return null;
    // The engine's report takes precedence. Without one, the report of the document that was just
    // sent stands in.
    const report = answer.redaction_report as ImportCommitResult['redaction_report'] | undefined;
    return {
      bots: Array.isArray(answer.bots) ? (answer.bots as CreatedBot[]) : [],
      passport_saved: numberOf(answer.passport_saved),
      passport_skipped: numberOf(answer.passport_skipped),
      archive: countsOf(answer.archive as Answer | undefined),
      redaction_report: report ?? document.redaction_report,
    };
  }

  /** The agents as every engine can install them. */
  pack(disabled: ReadonlySet<string>) {
    return migrationToPackage(this.choose(disabled), disabled);
  }

  /** The chats of each of these bots, for an engine that will have a place for them. */
  packHistory(bots: CreatedBot[]): BotHistory[] {
    const { openkova_package_v2: _, ...document } = redactExceptChats(this.document);
    const owners = botsForAgents(document.agents, bots);
    // Each body holds the document with a single agent, so the history of one bot can travel
    // alone. An agent without a matching bot or without threads yields no entry. The fields match
    // those that sync sends for a record, as deliverHistory posts such bodies to the same path.
    return document.agents.flatMap((agent) => {
      const bot = owners.get(agent.source_agent_id);
      if (!bot || agent.archive_threads.length === 0) return [];
      const record_id = getRecordId(document.source.platform, agent);
      const call = { record_id, bot_id: bot.id, document: { ...document, agents: [agent] } };
      return [{ botId: bot.id, body: jsonBody(call, this.chats) }];
    });
  }

  /** Null when the engine has no such service. */
  async sync(record?: ImportRecord): Promise<ArchiveCounts | null> {
    // Without a record this is undefined and spreads to nothing, so the body holds the document
    // alone.
    const known = record && { record_id: record.record_id, bot_id: record.bot_id };
    const body = jsonBody({ ...known, document: redactExceptChats(this.document) }, this.chats);
    const answer = await orMissing(migrationFetch('/sync', { body, isWriting: true }));
    return answer && countsOf(answer);
  }

  /** Adds what came over to what the device knows. */
  record(text: string | null, bots: CreatedBot[] = [], disabledCards?: ReadonlySet<string>) {
    const ledger = parseImportLedger(text);
    const counts = recordInLedger(ledger, this.document, {
      bots: botsForAgents(this.document.agents, bots),
      disabledCards,
      now: Date.now(),
      // The threads in the document carry no messages to compare, so their fingerprints are read
      // from the chat store.
      prints: (thread) => this.chats.prints(thread),
    });
    return { counts, ledger: serializeLedger(ledger) };
  }

  /**
   * Builds a single body whose size field is still 0, while prepareCloud goes through the whole
   * packing, so the two numbers can differ slightly.
   */
  estimateCloud(...choice: CloudArguments): number {
    return estimateCloudBytes(this.chats, this.document, ...choice);
  }

  /**
   * Sends nothing. It packs without a confirmation time, which only sendCloud adds.
   */
  async prepareCloud(...choice: CloudArguments) {
    const { agent, body, messageKeys, strippedExcerpts } = await packForCloud(
      this.chats,
      this.document,
      ...choice,
    );
    const cards = agent.passport.cards.length;
    return { cards, messages: messageKeys.length, strippedExcerpts, bytes: body.size };
  }

  /** `stored` tells which messages this device has sent to the same account before. */
  async sendCloud(stored: string | null, ...choice: CloudArguments) {
    const parcel = await packForCloud(this.chats, this.document, ...choice, Date.now());
    const headers = {
      'x-tolva-migration-id': this.document.migration_id,
      'idempotency-key': parcel.idempotencyKey,
    };
    const call = { body: parcel.body, headers, isWriting: true };
    const answer = await orMissing(migrationFetch('/cloud-transfer', call));
    // Leaving here keeps the message keys out of the known list, since no engine has taken them.
    if (!answer) return null;
    const { messageKeys } = parcel;
    const known = new Set(readKeys(stored));
    // The length test is needed because every is true for an empty list, and a transfer without
    // messages would count as a repeat. With a and b stored, sending b is a repeat. Sending b and
    // c is not, and the new list is a, b, c.
    const isKnown = messageKeys.length > 0 && messageKeys.every((key) => known.has(key));
    return {
      receipt: {
        added: numberOf(answer.added),
        unchanged: numberOf(answer.unchanged),
        isRepeat: Boolean(answer.duplicate_request) || isKnown,
      },
      known: JSON.stringify([...new Set([...known, ...messageKeys])]),
    };
  }
}
