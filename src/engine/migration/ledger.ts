import { isRecord } from '../records/coerce';
import { sha256Hex } from '../sha256Hex';
import { messageDedupKey } from './buildDocument';
import type {
  ArchiveThread,
  ImportPlatform,
  MigrationAgent,
  MigrationDocument,
} from './migrationDocument';

export const IMPORT_LEDGER_PREFIX = 'tolva.migration.v1:';

export interface ImportRecord {
  record_id: string;
  /** Empty until the bot has been created. */
  bot_id: string;
  bot_name: string;
  platform: ImportPlatform;
  source_agent_id: string;
  last_synced_at: number;
  messages_in_archive: number;
}

interface LedgerEntry {
  record: ImportRecord;
  /** Content hashes by message key. Message texts are not stored. */
  messages: Record<string, string>;
  cards: Record<string, { hash: string; body: string }>;
}

/** What this device has already imported. */
export interface ImportLedger {
  v: 1;
  agents: Record<string, LedgerEntry>;
}

export interface ArchiveCounts {
  added: number;
  updated: number;
  unchanged: number;
  total_in_archive: number;
}

const HASH_LENGTH = 20;

export function parseImportLedger(text: string | null): ImportLedger {
  try {
    const value: unknown = JSON.parse(text ?? '');
    if (isRecord(value) && value.v === 1 && isRecord(value.agents)) {
      return value as unknown as ImportLedger;
    }
  } catch {
    // The ledger is unreadable, so the next import starts a new one.
  }
  return { v: 1, agents: {} };
}

/** In characters. The device needs the rest of its storage for other data. */
const MAX_LEDGER_LENGTH = 4_000_000;

/**
 * Converts the ledger to the stored text. If it is too long, the messages are left out, because
 * the engine knows them too.
 */
export function serializeLedger(ledger: ImportLedger): string {
  const text = JSON.stringify(ledger);
  if (text.length <= MAX_LEDGER_LENGTH) return text;
  return JSON.stringify(ledger, (key, value) => (key === 'messages' ? {} : value));
}

export const getRecordId = (platform: string, agent: Pick<MigrationAgent, 'source_agent_id'>) =>
  `${platform}:${agent.source_agent_id}`;

/** Identifies a message, and shows whether its text has changed. */
export interface MessageFingerprint {
  key: string;
  hash: string;
}

const ledgerMessageKey = (key: string): string => key.replace(':', '').slice(0, HASH_LENGTH);

const getFingerprints = ({ messages }: ArchiveThread): Iterable<MessageFingerprint> =>
  messages.map(({ dedup, revisions }) => ({
    key: messageDedupKey(dedup),
    hash: revisions.at(-1)?.content_hash ?? '',
  }));

const bodyHash = (body: string) => sha256Hex(body).slice(0, HASH_LENGTH);

/**
 * Disables memory cards that were already imported. Adds the earlier text to cards that have
 * changed since.
 */
export function markPassportDiffs(
  document: MigrationDocument,
  ledger: ImportLedger,
): MigrationDocument {
  const agents = document.agents.map((agent) => {
    const stored = ledger.agents[getRecordId(document.source.platform, agent)]?.cards ?? {};
    const cards = agent.passport.cards.map((card): typeof card => {
      // The engine knows the imports of all devices.
      if (card.diff_state === 'unchanged') return card;
      const known = stored[card.id];
      if (!known) return { ...card, diff_state: 'new' };
      if (known.hash === bodyHash(card.body)) {
        return { ...card, diff_state: 'unchanged', enabled: false };
      }
      return { ...card, diff_state: 'updated', existing_body: known.body };
    });
    return { ...agent, passport: { ...agent.passport, cards } };
  });
  return { ...document, agents };
}

interface Recording {
  /** The bot created for each agent, by the id of the agent. */
  bots?: ReadonlyMap<string, { id: string; name: string }>;
  disabledCards?: ReadonlySet<string>;
  now: number;
  /**
   * Returns the fingerprints of a chat's messages. Required if the document contains the chats
   * without their messages.
   */
  prints?: (thread: ArchiveThread) => Iterable<MessageFingerprint>;
}

/** Records what a document contains, and counts what is new in it. */
export function recordInLedger(
  ledger: ImportLedger,
  { agents, source: { platform } }: MigrationDocument,
  { bots, disabledCards = new Set(), now, prints = getFingerprints }: Recording,
): ArchiveCounts {
  const counts = { added: 0, updated: 0, unchanged: 0, total_in_archive: 0 };
  for (const agent of agents) {
    const record_id = getRecordId(platform, agent);
    ledger.agents[record_id] ??= {
      record: {
        record_id,
        bot_id: '',
        bot_name: agent.name,
        platform,
        source_agent_id: agent.source_agent_id,
        last_synced_at: 0,
        messages_in_archive: 0,
      },
      messages: {},
      cards: {},
    };
    const { record, messages, cards } = ledger.agents[record_id];
    let held = Object.keys(messages).length;
    for (const print of agent.archive_threads.flatMap((one) => [...prints(one)])) {
      const key = ledgerMessageKey(print.key);
      const hash = print.hash.slice(0, HASH_LENGTH);
      const known = messages[key];
      if (known === undefined) {
        counts.added += 1;
        held += 1;
      } else if (known === hash) counts.unchanged += 1;
      else counts.updated += 1;
      messages[key] = hash;
    }
    for (const { id, body, enabled } of agent.passport.cards) {
      if (enabled && !disabledCards.has(id)) {
        cards[id] = { hash: bodyHash(body), body: body.slice(0, 600) };
      }
    }
    const bot = bots?.get(agent.source_agent_id);
    if (bot) Object.assign(record, { bot_id: bot.id, bot_name: bot.name });
    record.last_synced_at = now;
    record.messages_in_archive = held;
    counts.total_in_archive += held;
  }
  return counts;
}

export const listLedgerRecords = (ledger: ImportLedger): ImportRecord[] =>
  Object.values(ledger.agents)
    .map(({ record }) => record)
    .sort((one, other) => other.last_synced_at - one.last_synced_at);

/**
 * Part of all storage keys for imports. "local" cannot collide with an account, because accounts
 * start with "acct-".
 */
export const migrationAccountScope = (accountId: string | null): string =>
  accountId === null ? 'local' : `acct-${encodeURIComponent(accountId)}`;
