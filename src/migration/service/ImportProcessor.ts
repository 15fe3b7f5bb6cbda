import { getCardKey } from '../../engine/migration/buildDocument';
import type { ImportContents } from '../../engine/migration/importContents';
import {
  type ArchiveCounts,
  addEarlierTexts,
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
import { newUuid } from '../../engine/newUuid';
import type { CatalogueEntry } from '../converters/connectorMatch';
import { migrationToPackage } from '../converters/migrationToPackage';
import { ChatStore, jsonBody } from './chatStore';
import { estimateCloudBytes, packForCloud } from './cloudEnvelope';
import { fetchImports } from './fetchImports';
import { migrationFetch, nullIfUnavailable } from './migrationFetch';
import type { BotHistory } from './pendingHistory';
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
  /** The stored list of what this device has already imported, as JSON. */
  ledger: string | null;
  catalogue: CatalogueEntry[];
}

type JsonResponse = Record<string, unknown>;
type CloudArguments = [agentId: string, choice: CloudChoice, target: CloudTarget];

/** A missing number counts as 0. */
const toNumber = (value: unknown): number => Number(value) || 0;
const toArchiveCounts = (response: JsonResponse = {}): ArchiveCounts => ({
  added: toNumber(response.added),
  updated: toNumber(response.updated),
  unchanged: toNumber(response.unchanged),
  total_in_archive: toNumber(response.total_in_archive),
});

/** Returns the ids of the cards that no agent keeps. */
function listUnusedCards({ agents }: MigrationDocument): string[] {
  const cards = agents.flatMap(({ passport }) => passport.cards);
  const used = new Set(cards.filter(({ enabled }) => enabled).map(({ id }) => id));
  return [...new Set(cards.map(({ id }) => id))].filter((id) => !used.has(id));
}

function parseKeys(text: string | null): string[] {
  try {
    const list: unknown = JSON.parse(text ?? '[]');
    return Array.isArray(list) ? list.filter((one) => typeof one === 'string') : [];
  } catch {
    return [];
  }
}

/**
 * Holds an export with all of its chats, in a worker. The page receives only small summaries.
 * Workers have no access to the device storage, so the page passes stored values as text.
 */
export class ImportProcessor {
  private loadedDocument: MigrationDocument | null = null;
  /** The last import that the engine has not answered. */
  private unanswered: { id: string; choice: string } | null = null;
  private readonly chats = new ChatStore();

  constructor(private readonly onProgress: (messages: number) => void) {}

  private get document(): MigrationDocument {
    if (!this.loadedDocument) throw new Error('No export is loaded.');
    return this.loadedDocument;
  }

  async open({ ledger, catalogue, ...source }: OpenInput) {
    const { onProgress, chats } = this;
    const onThread = chats.save.bind(chats);
    const read = await readExport(source, { onProgress: onProgress, onThread });
    for (const { source_agent_id, archive_threads } of read.agents) {
      for (const [at, thread] of archive_threads.entries()) {
        if (thread.messages.length > 0) archive_threads[at] = onThread(source_agent_id, thread);
      }
    }
    const parsedLedger = parseImportLedger(ledger);
    const redacted = addEarlierTexts(redactExceptChats(read), parsedLedger);
    redacted.redaction_report = mergeRedactionReports(redacted.redaction_report, chats.report());
    const reviewed = await this.review(redacted, source.platform);
    const document = reviewed ?? redacted;
    finishMigrationDocument(document, catalogue);
    if (reviewed) await this.removeDeletedBots(parsedLedger);
    this.loadedDocument = markPassportDiffs(document, parsedLedger);
    const via: Via = reviewed ? 'server' : 'browser';
    return { document: this.buildReviewDocument(), via };
  }

  /**
   * Asks the engine to review the document. Returns null if the engine cannot do that. The chats
   * and skills are added again, because its response has none.
   */
  private async review(redacted: MigrationDocument, platform: string) {
    const call = { document: redacted, platform, channel: 'reviewed_document' };
    const headers = { prefer: 'return=minimal, omit=skills' };
    const body = jsonBody(call, this.chats);
    const response = await nullIfUnavailable(migrationFetch('/preview', { body, headers }));
    const reviewed = readMigrationDocument(response);
    if (!reviewed) return null;
    const document = redactExceptChats(reviewed);
    const own = new Map(redacted.agents.map((one) => [one.source_agent_id, one]));
    for (const agent of document.agents) {
      const { archive_threads = [], skills = [] } = own.get(agent.source_agent_id) ?? {};
      Object.assign(agent, { archive_threads, skills });
    }
    const { openkova_package_v2 } = redacted;
    return openkova_package_v2 ? { ...document, openkova_package_v2 } : document;
  }

  /**
   * Removes deleted bots from the ledger. Their agents are then imported again with all of their
   * memory.
   */
  private async removeDeletedBots({ agents }: ImportLedger): Promise<void> {
    const imports = await fetchImports().catch(() => null);
    if (!imports) return;
    const existingIds = new Set(imports.map(({ record_id }) => record_id));
    for (const id of Object.keys(agents)) if (!existingIds.has(id)) delete agents[id];
  }

  private buildReviewDocument(): ReviewDocument {
    const { openkova_package_v2: _, agents, ...rest } = this.document;
    return {
      ...rest,
      agents: agents.map((agent) => ({
        ...agent,
        // The page only counts them, and documents can be large.
        skills: agent.skills.map((skill) => ({ ...skill, instructions: '' })),
        archive_threads: agent.archive_threads.map((thread) => {
          const { messages: _, ...head } = thread;
          return { ...head, message_count: this.chats.count(thread) };
        }),
      })),
    };
  }

  /**
   * Applies the user's choice of memory cards. It also applies to cards that were disabled
   * because they had already been imported.
   */
  private applyCardSwitches(disabled: ReadonlySet<string>): MigrationDocument {
    for (const agent of this.document.agents) {
      for (const card of agent.passport.cards)
        card.enabled = !disabled.has(getCardKey(agent, card));
    }
    return redactExceptChats(this.document);
  }

  /**
   * Imports the document through the engine. Returns null if the engine cannot import documents.
   */
  async send(disabled: ReadonlySet<string>): Promise<Omit<ImportCommitResult, 'via'> | null> {
    const document = this.applyCardSwitches(disabled);
    const body = jsonBody({ document, disabled_card_ids: listUnusedCards(document) }, this.chats);
    const choice = [...disabled].join();
    if (this.unanswered?.choice !== choice) this.unanswered = { id: newUuid(), choice };
    const headers = { 'idempotency-key': this.unanswered.id };
    const call = { body, headers, isWriting: true };
    const response = await nullIfUnavailable(migrationFetch('/import', call));
    this.unanswered = null;
    if (!response) return null;
    const report = response.redaction_report as ImportCommitResult['redaction_report'] | undefined;
    return {
      bots: Array.isArray(response.bots) ? (response.bots as CreatedBot[]) : [],
      contents: response.contents as ImportContents[] | undefined,
      passport_saved: toNumber(response.passport_saved),
      passport_skipped: toNumber(response.passport_skipped),
      archive: toArchiveCounts(response.archive as JsonResponse | undefined),
      redaction_report: report ?? document.redaction_report,
    };
  }

  /** Builds a package that every engine can install. */
  pack(disabled: ReadonlySet<string>) {
    return migrationToPackage(this.applyCardSwitches(disabled));
  }

  /** Builds a request body with the chats of each bot, for engines that cannot store them yet. */
  packHistory(bots: CreatedBot[]): BotHistory[] {
    const { openkova_package_v2: _, ...document } = redactExceptChats(this.document);
    const owners = botsForAgents(document.agents, bots);
    return document.agents.flatMap((agent) => {
      const bot = owners.get(agent.source_agent_id);
      if (!bot || agent.archive_threads.length === 0) return [];
      const record_id = getRecordId(document.source.platform, agent);
      const call = { record_id, bot_id: bot.id, document: { ...document, agents: [agent] } };
      return [{ botId: bot.id, body: jsonBody(call, this.chats) }];
    });
  }

  /** Adds new messages to an earlier import. Returns null if the engine cannot do that. */
  async sync(record?: ImportRecord): Promise<ArchiveCounts | null> {
    const recordIds = record && { record_id: record.record_id, bot_id: record.bot_id };
    const body = jsonBody({ ...recordIds, document: redactExceptChats(this.document) }, this.chats);
    const response = await nullIfUnavailable(migrationFetch('/sync', { body, isWriting: true }));
    return response && toArchiveCounts(response);
  }

  /** Adds this import to the stored list of earlier imports. */
  record(text: string | null, bots?: CreatedBot[], disabledCards?: ReadonlySet<string>) {
    const ledger = parseImportLedger(text);
    const counts = recordInLedger(ledger, this.document, {
      bots: bots && botsForAgents(this.document.agents, bots),
      disabledCards,
      now: Date.now(),
      prints: (thread) => this.chats.getFingerprints(thread),
    });
    return { counts, ledger: serializeLedger(ledger) };
  }

  estimateCloud(...choice: CloudArguments): number {
    return estimateCloudBytes(this.chats, this.document, ...choice);
  }

  async prepareCloud(...choice: CloudArguments) {
    const { agent, body, messageKeys, strippedExcerpts } = await packForCloud(
      this.chats,
      this.document,
      ...choice,
    );
    const cards = agent.passport.cards.length;
    return { cards, messages: messageKeys.length, strippedExcerpts, bytes: body.size };
  }

  /** `stored` contains the keys of messages that this device has already sent to the account. */
  async sendCloud(stored: string | null, ...choice: CloudArguments) {
    const packed = await packForCloud(this.chats, this.document, ...choice, Date.now());
    const headers = {
      'x-tolva-migration-id': this.document.migration_id,
      'idempotency-key': packed.idempotencyKey,
    };
    const call = { body: packed.body, headers, isWriting: true };
    const response = await nullIfUnavailable(migrationFetch('/cloud-transfer', call));
    if (!response) return null;
    const { messageKeys } = packed;
    const sentKeys = new Set(parseKeys(stored));
    const isKnown = messageKeys.length > 0 && messageKeys.every((key) => sentKeys.has(key));
    return {
      receipt: {
        added: toNumber(response.added),
        unchanged: toNumber(response.unchanged),
        isRepeat: Boolean(response.duplicate_request) || isKnown,
      },
      known: JSON.stringify([...new Set([...sentKeys, ...messageKeys])]),
    };
  }
}
