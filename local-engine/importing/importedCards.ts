import type {
  MigrationAgent,
  MigrationDocument,
  PassportCard,
} from '../../src/engine/migration/migrationDocument';
import { hashOf } from '../base/ids';
import type { Workspace } from '../context';

/** A card whose text has changed has another hash. Removed memories must not stay readable. */
const hashCard = ({ id, body }: PassportCard): string => hashOf(`${id}\0${body}`);

/** Remembers which memory cards a bot has received. Pauses after each card. */
export function* saveImportedCards(
  w: Workspace,
  botId: string,
  cards: PassportCard[],
): Generator<undefined> {
  for (const card of cards) {
    const sql = 'INSERT OR IGNORE INTO importedCards (botId, card) VALUES (?, ?)';
    w.db.run(sql, botId, hashCard(card));
    yield;
  }
}

/** Returns what a bot has received before, from whatever device. */
export function readReceivedCards(w: Workspace, botId: string | undefined) {
  const sql = 'SELECT card FROM importedCards WHERE botId = ?';
  const hashes = new Set(w.db.all<{ card: string }>(sql, botId ?? null).map(({ card }) => card));
  return {
    isEmpty: hashes.size === 0,
    has: (card: PassportCard): boolean => hashes.has(hashCard(card)),
  };
}

/**
 * Disables the memory cards that the bots have received before, from whatever device. The user may
 * have removed or corrected them since.
 */
export function disableKnownCards(
  w: Workspace,
  document: MigrationDocument,
  bots: ReadonlyMap<MigrationAgent, string>,
): MigrationDocument {
  const agents = document.agents.map((agent) => {
    const received = readReceivedCards(w, bots.get(agent));
    const cards = agent.passport.cards.map(
      (card): PassportCard =>
        received.has(card)
          ? { ...card, diff_state: 'unchanged', enabled: false }
          : { ...card, diff_state: 'new' },
    );
    return { ...agent, passport: { ...agent.passport, cards } };
  });
  return { ...document, agents };
}
