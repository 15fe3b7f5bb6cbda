import { isRecord } from '../records/coerce';
import { sha256Hex } from '../sha256Hex';
import { cardTopic, getCardKey, messageDedupKey } from './buildDocument';
import { CARD_CATEGORIES } from './memoryHeadings';
import type {
  ArchiveThread,
  CardCategory,
  ImportPlatform,
  MigrationAgent,
  MigrationDocument,
  PassportCard,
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
  cards: Record<string, LedgerCard>;
}

interface LedgerCard {
  hash: string;
  /** The beginning of the text. */
  body: string;
  /** From `cardTopic`. If an earlier version stored the card, its id is the topic. */
  topic?: string;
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

/** The headings above a text can change, and stand before its title. */
const getTopic = (category: CardCategory, { title }: PassportCard): string =>
  cardTopic(category, title.replace(/^(?:[^:]*: )+/, ''));

/** A changed text can belong to another category. */
const listTopics = (card: PassportCard): string[] =>
  CARD_CATEGORIES.map((one) => getTopic(one, card));

/** Returns the stored cards whose texts are gone from the export, by their topics. */
function findReplacedCards(cards: PassportCard[], stored: LedgerEntry['cards']) {
  const exported = new Set(cards.map(({ body }) => bodyHash(body)));
  return new Map(
    Object.entries(stored)
      .filter(([, { hash }]) => !exported.has(hash))
      .map(([id, { topic = id, body }]) => [topic, body]),
  );
}

const mapCards = (
  document: MigrationDocument,
  ledger: ImportLedger,
  change: (cards: PassportCard[], stored: LedgerEntry['cards']) => PassportCard[],
): MigrationDocument => ({
  ...document,
  agents: document.agents.map((agent) => {
    const { passport } = agent;
    const stored = ledger.agents[getRecordId(document.source.platform, agent)]?.cards ?? {};
    if (passport.is_compared) return agent;
    return { ...agent, passport: { ...passport, cards: change(passport.cards, stored) } };
  }),
});

/**
 * Adds the earlier texts to memory cards that have changed since the last import. The engine needs
 * them for its review.
 */
export const addEarlierTexts = (document: MigrationDocument, ledger: ImportLedger) =>
  mapCards(document, ledger, (cards, stored) => {
    const replaced = findReplacedCards(cards, stored);
    return cards.map(({ existing_body: _, ...card }) => {
      const topic = replaced.size > 0 && listTopics(card).find((one) => replaced.has(one));
      if (!topic) return card;
      const existing_body = replaced.get(topic);
      replaced.delete(topic);
      return { ...card, existing_body };
    });
  });

/**
 * Marks the memory cards that are new, and disables those that were already imported. The engine
 * knows the imports of all devices, so the cards that it has compared stay unchanged.
 */
export const markPassportDiffs = (document: MigrationDocument, ledger: ImportLedger) =>
  mapCards(addEarlierTexts(document, ledger), ledger, (cards, stored) => {
    return cards.map((card) => {
      if (card.diff_state === 'unchanged') return card;
      if (stored[card.id]?.hash === bodyHash(card.body)) {
        return { ...card, diff_state: 'unchanged', enabled: false };
      }
      return { ...card, diff_state: card.existing_body === undefined ? 'new' : 'updated' };
    });
  });

interface Recording {
  /** The bot created for each agent, by the id of the agent. */
  bots?: ReadonlyMap<string, { id: string; name: string }>;
  /** The keys of the cards that were not imported, from `getCardKey`. */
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
    const bot = bots?.get(agent.source_agent_id);
    if (bot) Object.assign(record, { bot_id: bot.id, bot_name: bot.name });
    // If there was no room for the bot, nothing has received these cards.
    const isReceived = !bots || bot !== undefined;
    for (const card of isReceived ? agent.passport.cards : []) {
      const isKnown = card.diff_state === 'unchanged';
      const isImported = card.enabled && !disabledCards.has(getCardKey(agent, card));
      if (!isKnown && !isImported) continue;
      const topic = getTopic(card.category, card);
      cards[card.id] = { hash: bodyHash(card.body), body: card.body.slice(0, 600), topic };
    }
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
