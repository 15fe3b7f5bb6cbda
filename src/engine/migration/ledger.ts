import { isRecord } from '../records/coerce';
import { sha256Hex } from '../sha256Hex';
import { messageDedupKey } from './buildDocument';
import type { ArchiveThread, ImportPlatform, MigrationAgent, MigrationDocument } from './document';

export const IMPORT_LEDGER_PREFIX = 'tolva.migration.v1:';

export interface ImportRecord {
  record_id: string;
  /** Empty until a bot is known. */
  bot_id: string;
  bot_name: string;
  platform: ImportPlatform;
  source_agent_id: string;
  last_synced_at: number;
  messages_in_archive: number;
}

interface LedgerEntry {
  record: ImportRecord;
  /** Content hashes by message key: no text of a message is kept. */
  messages: Record<string, string>;
  cards: Record<string, { hash: string; body: string }>;
}

/** What was already brought over, as this device knows it. */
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

const SHORT = 20;

export function parseImportLedger(text: string | null): ImportLedger {
  try {
    const value: unknown = JSON.parse(text ?? '');
    if (isRecord(value) && value.v === 1 && isRecord(value.agents)) {
      return value as unknown as ImportLedger;
    }
  } catch {
    // Nothing that could be read: the next import begins a new one.
  }
  return { v: 1, agents: {} };
}

/** Characters; the rest of the device's storage belongs to others. */
const LONGEST = 4_000_000;

/** The ledger as it is stored. When that would take too much room, cards and records stay and the
 * messages are left out: the engine knows them itself. */
export function ledgerText(ledger: ImportLedger): string {
  const text = JSON.stringify(ledger);
  if (text.length <= LONGEST) return text;
  return JSON.stringify(ledger, (key, value) => (key === 'messages' ? {} : value));
}

export const recordIdOf = (platform: string, agent: Pick<MigrationAgent, 'source_agent_id'>) =>
  `${platform}:${agent.source_agent_id}`;

/** By what a message is known again, and whether its words have changed. */
export interface MessagePrint {
  key: string;
  hash: string;
}

const ledgerMessageKey = (key: string): string => key.replace(':', '').slice(0, SHORT);

const printsOf = ({ messages }: ArchiveThread): Iterable<MessagePrint> =>
  messages.map(({ dedup, revisions }) => ({
    key: messageDedupKey(dedup),
    hash: revisions.at(-1)?.content_hash ?? '',
  }));

const bodyHash = (body: string) => sha256Hex(body).slice(0, SHORT);

/** Cards that came over before are switched off; changed ones show what they said. */
export function markPassportDiffs(
  document: MigrationDocument,
  ledger: ImportLedger,
): MigrationDocument {
  const agents = document.agents.map((agent) => {
    const stored = ledger.agents[recordIdOf(document.source.platform, agent)]?.cards ?? {};
    const cards = agent.passport.cards.map((card): typeof card => {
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
  /** The bot that each agent has become, by the agent's id. */
  bots?: ReadonlyMap<string, { id: string; name: string }>;
  disabledCards?: ReadonlySet<string>;
  now: number;
  /** For chats whose messages lie elsewhere. */
  prints?: (thread: ArchiveThread) => Iterable<MessagePrint>;
}

/** Writes down what a document holds, and counts what of it is new. */
export function recordInLedger(
  ledger: ImportLedger,
  { agents, source: { platform } }: MigrationDocument,
  { bots, disabledCards = new Set(), now, prints = printsOf }: Recording,
): ArchiveCounts {
  const counts = { added: 0, updated: 0, unchanged: 0, total_in_archive: 0 };
  for (const agent of agents) {
    const record_id = recordIdOf(platform, agent);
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
      const hash = print.hash.slice(0, SHORT);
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

/** Keys everything that the device keeps of imports. No id of an account can end in this one. */
export const migrationAccountScope = (accountId: string | null): string =>
  accountId === null ? 'local' : `acct-${encodeURIComponent(accountId)}`;
