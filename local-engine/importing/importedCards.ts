import { countPart, type ImportCounts } from '../../src/engine/migration/importContents';
import type {
  FormerCard,
  MigrationAgent,
  MigrationDocument,
  PassportCard,
} from '../../src/engine/migration/migrationDocument';
import { hashOf } from '../base/ids';
import type { Workspace } from '../context';
import {
  addMissingHeadings,
  createCardFinder,
  NoteLines,
  writeStartingMemory,
} from './startingMemory';

/** Removed memories must not stay readable, so only the hashes of the cards are stored. */
const hashFormerCard = ({ id, body }: Pick<FormerCard, 'id' | 'body'>): string =>
  hashOf(`${id}\0${body}`);

/** The id of a card identifies its text, except in documents of earlier versions. */
const hashCard = (card: PassportCard): string =>
  card.former ? hashOf(card.id) : hashFormerCard(card);

/** Returns what a bot has received before, from whatever device. */
export function readReceivedCards(w: Workspace, botId: string | undefined) {
  const sql = 'SELECT card FROM importedCards WHERE botId = ?';
  const hashes = new Set(w.db.all<{ card: string }>(sql, botId ?? null).map(({ card }) => card));
  const isCurrent = (card: PassportCard): boolean => hashes.has(hashCard(card));
  const hasFormer = (card: FormerCard): boolean => hashes.has(hashFormerCard(card));
  return {
    isEmpty: hashes.size === 0,
    /** False if the bot has received the card only in the form of an earlier version. */
    isCurrent,
    has: (card: PassportCard): boolean => isCurrent(card) || card.former?.some(hasFormer) === true,
    hasEarlierText: ({ existing_id: id = '', existing_body: body = '' }: PassportCard): boolean =>
      hashes.has(hashOf(id)) || hashes.has(hashFormerCard({ id, body })),
  };
}

/**
 * Whether the bot can have received memories before they were recorded. An import writes notes like
 * the user does. Those about routines come without any memories.
 */
const hasOlderMemories = (w: Workspace, botId: string): boolean =>
  w.db.first(
    `SELECT 1 FROM noteChanges WHERE botId = ? AND actor = 'user'
      AND path NOT LIKE 'memory/log/%' AND path NOT LIKE 'memory/routines-from-%'`,
    botId,
  ) !== undefined;

/**
 * Remembers that a bot has received a card. Its former ones are forgotten, because other cards can
 * have the same ones: "Nuts" may be an allergy today, and a favourite tomorrow.
 */
export function saveImportedCard(w: Workspace, botId: string, card: PassportCard): void {
  const sql = 'INSERT OR IGNORE INTO importedCards (botId, card) VALUES (?, ?)';
  w.db.run(sql, botId, hashCard(card));
  for (const former of card.former ?? []) {
    w.db.run(
      'DELETE FROM importedCards WHERE botId = ? AND card = ?',
      botId,
      hashFormerCard(former),
    );
  }
}

/**
 * Compares the memory cards with those that the bots have received before. Disables the known ones,
 * because the user may have removed or corrected them since. A changed one also stays disabled if
 * its earlier text is gone here.
 */
export function disableKnownCards(
  w: Workspace,
  document: MigrationDocument,
  bots: ReadonlyMap<MigrationAgent, string>,
): MigrationDocument {
  const agents = document.agents.map((agent): MigrationAgent => {
    const botId = bots.get(agent);
    const received = readReceivedCards(w, botId);
    // The page knows what an early version has imported, if this device did it.
    if (botId && received.isEmpty && hasOlderMemories(w, botId)) return agent;
    const hasChanges = agent.passport.cards.some((card) => card.existing_body);
    const notes = botId && hasChanges ? new NoteLines(w, botId) : undefined;
    const cards = agent.passport.cards.map((card): PassportCard => {
      if (received.has(card)) return { ...card, diff_state: 'unchanged', enabled: false };
      const isStanding = notes?.findEarlierText(card) !== undefined;
      if (isStanding || received.hasEarlierText(card)) {
        return { ...card, diff_state: 'updated', enabled: isStanding };
      }
      return { ...card, diff_state: 'new', existing_body: undefined };
    });
    return { ...agent, passport: { ...agent.passport, cards, is_compared: true } };
  });
  return { ...document, agents };
}

/**
 * Disables the listed cards. Several bots can have the same card, so the list says nothing about
 * cards of which the document itself disables some.
 */
export function disableCards({ agents }: MigrationDocument, ids: ReadonlySet<string>): void {
  const cards = agents.flatMap(({ passport }) => passport.cards);
  const decided = new Set(cards.filter(({ enabled }) => !enabled).map(({ id }) => id));
  for (const card of cards) if (ids.has(card.id) && !decided.has(card.id)) card.enabled = false;
}

/**
 * Gives a bot the enabled memory cards of an import, and counts what has become of all cards. Those
 * that it has received before return only if the review has shown that to the user. Pauses after
 * each card.
 */
export function* importCards(
  w: Workspace,
  botId: string,
  cards: PassportCard[],
  maker: string,
  counts: ImportCounts,
): Generator<undefined> {
  const received = readReceivedCards(w, botId);
  const isReviewed = (card: PassportCard) =>
    card.diff_state === 'unchanged' || card.existing_body !== undefined;
  const known = cards.filter((card) => card.diff_state === 'unchanged' || received.has(card));
  const knownCards = new Set(known);
  const wanted = cards.filter(
    (card) => card.enabled && (isReviewed(card) || !knownCards.has(card)),
  );
  addMissingHeadings(
    w,
    botId,
    known.filter((card) => !received.isCurrent(card)),
  );
  const stored = new Set(writeStartingMemory(w, botId, wanted, maker));
  const isStanding = createCardFinder(w, botId);
  const notes = new NoteLines(w, botId);
  const isKept = (card: PassportCard) =>
    knownCards.has(card) ||
    // The review has switched off a changed card whose earlier text is gone here.
    (card.existing_body !== undefined && notes.findEarlierText(card) === undefined);
  for (const card of cards) {
    if (stored.has(card)) countPart(counts, 'stored');
    else if (isStanding(card)) countPart(counts, 'known');
    else countPart(counts, isKept(card) ? 'kept' : 'switched_off');
  }
  for (const card of new Set([...known, ...wanted])) {
    saveImportedCard(w, botId, card);
    yield;
  }
}
