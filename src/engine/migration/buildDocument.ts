/*
 * Builds the pieces of a migration document: archived messages, passport cards, agents and
 * coverage states. Identities are hashes of the content, so the same input gives the same id on
 * every run and repeated items can be recognised. Messages pass through `messageDedup` on their
 * way into the archive, while cards are made first and then added to an agent's passport. The
 * module keeps no state, and only `addPassportCard` changes an object that it receives.
 */
import { sha256Hex } from '../sha256Hex';
import {
  type ArchiveAttachment,
  type ArchiveMessage,
  type ArchiveRole,
  type CardCategory,
  type CategoryCoverage,
  type CoverageStatus,
  type MessageDedup,
  MIGRATION_CATEGORIES,
  type MigrationAgent,
  type MigrationCategory,
  type PassportCard,
  type SourceRef,
} from './migrationDocument';
import { firstSentence } from './sentences';
import { collapseText, cutText, normalizeMessageText } from './text';

/** The separator makes sure that different lists of texts have different hashes. */
const hashParts = (...parts: string[]): string => sha256Hex(parts.join('\0'));

/**
 * Takes the place of an empty account id, so that messages without an account still get a stable
 * key.
 */
export const LOCAL_ACCOUNT = 'local-default';

/** Identifies an account without revealing it. */
export const sourceAccountId = (accountId: string): string =>
  accountId ? `acct_${sha256Hex(accountId).slice(0, 12)}` : LOCAL_ACCOUNT;

/**
 * The order of the parts counts: the same parts in another order give another id.
 */
export const migrationId = (...parts: string[]): string =>
  `mig_${hashParts(...parts).slice(0, 16)}`;

export const contentHash = (text: string): string => sha256Hex(normalizeMessageText(text));

interface MessageInput {
  source_account: string;
  source_agent: string;
  source_thread: string;
  source_message_id: string;
  role: ArchiveRole;
  /**
   * In milliseconds, since the fallback hash divides it by 1000 to get seconds.
   */
  at: number;
  text: string;
}

/**
 * The fallback hash uses whole seconds: times 1000 and 1999 both count as second 1, so equal texts
 * of one role in one thread get the same hash there. Account and agent do not enter it.
 */
export const messageDedup = (message: MessageInput): MessageDedup => ({
  source_account: message.source_account || LOCAL_ACCOUNT,
  source_agent: message.source_agent,
  source_thread: message.source_thread,
  source_message_id: message.source_message_id || '',
  fallback_hash: hashParts(
    message.source_thread,
    message.role,
    String(Math.trunc(message.at / 1000)),
    normalizeMessageText(message.text),
  ),
});

/** Identifies a message, so that it is recognised in a later export. */
export const messageDedupKey = (dedup: MessageDedup): string => {
  const { source_account, source_agent, source_thread, source_message_id, fallback_hash } = dedup;
  // The prefixes keep keys from source ids apart from those that rest on the fallback hash.
  return source_message_id
    ? `pk:${hashParts(source_account, source_agent, source_thread, source_message_id)}`
    : `fk:${fallback_hash}`;
};

/**
 * Starts the message with a single revision that holds its present text. An omitted `branch`
 * leaves `branch_id` out, whereas null or an empty string writes it as null.
 */
export function buildArchiveMessage(
  message: MessageInput & {
    parent?: string | null;
    attachments?: ArchiveAttachment[];
    /** Only for sources with branching chats. */
    branch?: string | null;
  },
): ArchiveMessage {
  const { role, at, text, parent, attachments = [], branch } = message;
  return {
    dedup: messageDedup(message),
    role,
    at,
    parent_source_id: parent || null,
    text,
    revisions: [{ version: 1, observed_at: at, text, content_hash: contentHash(text) }],
    ...(attachments.length > 0 && { attachments }),
    ...(branch !== undefined && { branch_id: branch || null }),
  };
}

/**
 * Makes texts that differ only in case or in the amount of white space count as the same.
 */
const cardTextKey = (text: string): string =>
  normalizeMessageText(text).toLowerCase().replace(/\s+/g, ' ');

const shortenTitle = (title: string): string => cutText(collapseText(title), 120);
/**
 * Trimmed before the cut, so that outer white space uses up none of the 2000 characters.
 */
const shortenBody = (body: string): string => cutText(body.trim(), 2000);

export const cardTitleFromText = (text: string): string => shortenTitle(firstSentence(text));

/** Identifies what a card is about. It stays the same when the text after the title changes. */
export const cardTopic = (category: CardCategory, title: string): string =>
  `pc_${hashParts(category, cardTextKey(title)).slice(0, 24)}`;

interface CardInput {
  category: CardCategory;
  title: string;
  body: string;
  /** The text by which the card is recognised. The default is the body. */
  identity?: string;
  confidence: PassportCard['confidence'];
  refs?: SourceRef[];
}

/**
 * The id is hashed from the full identity text, before the body is shortened. Title and category
 * do not enter it, so the same body under two categories gives the same id.
 */
export const makePassportCard = ({
  category,
  title,
  body,
  identity = body,
  confidence,
  refs = [],
}: CardInput): PassportCard => ({
  id: `pc_${hashParts(cardTextKey(identity)).slice(0, 24)}`,
  category,
  title: shortenTitle(title),
  body: shortenBody(body),
  confidence,
  enabled: true,
  diff_state: 'new',
  source_refs: refs.map((ref) => ({ ...ref, excerpt: cutText(collapseText(ref.excerpt), 200) })),
});

/** Identifies a card in a document. Several agents can have the same one. */
export const getCardKey = (
  { source_agent_id }: Pick<MigrationAgent, 'source_agent_id'>,
  { id }: Pick<PassportCard, 'id'>,
): string => `${source_agent_id} ${id}`;

/** Ignores a card that the agent already has. */
export function addPassportCard({ passport }: MigrationAgent, card: PassportCard): void {
  // The first card with an id stays, even if the later one has another title or category.
  if (!passport.cards.some(({ id }) => id === card.id)) passport.cards.push(card);
}

/**
 * The fields in `more` come last and replace the defaults; a `passport` given there replaces the
 * whole default one, including its time.
 */
export const newMigrationAgent = (
  sourceAgentId: string,
  key: string,
  name: string,
  generatedAt: number,
  more: Partial<MigrationAgent> = {},
): MigrationAgent => ({
  source_agent_id: sourceAgentId,
  key,
  name,
  skills: [],
  routines: [],
  connections: [],
  passport: { generated_at: generatedAt, cards: [] },
  archive_threads: [],
  ...more,
});

/**
 * A source count of 0 is kept, because only undefined means that the source reported none. An
 * empty note is left out.
 */
export const categoryCoverage = (
  status: CoverageStatus,
  importedCount: number,
  note = '',
  sourceCount?: number,
): CategoryCoverage => ({
  status,
  imported_count: importedCount,
  ...(sourceCount !== undefined && { source_reported_count: sourceCount }),
  ...(note && { note }),
});

export function overallCoverage(
  categories: Record<MigrationCategory, CategoryCoverage>,
): CoverageStatus {
  // A set keeps each different status once: if all categories agree, one entry remains and becomes
  // the result. A single category that differs makes two entries, and the result is `partial`.
  const states = new Set(MIGRATION_CATEGORIES.map((name) => categories[name].status));
  const [only] = states;
  return states.size === 1 && only ? only : 'partial';
}
