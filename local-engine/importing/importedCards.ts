import { countPart } from '../../src/engine/migration/importContents';
import type {
  MigrationAgent,
  MigrationDocument,
  PassportCard,
} from '../../src/engine/migration/migrationDocument';
import { createTextHasher, hashText, readLineText } from '../base/database/importedTexts';
import type { Workspace } from '../context';
import { findBot } from '../workspaces/bots/bots';
import { findNote, listTopicPaths } from '../workspaces/memory/memory';
import { hasReceived, notePart, type PartReceiver } from './importedParts';
import { formatCardLine, writeStartingMemory } from './startingMemory';

/** By this text, later imports recognise the card. */
export const readCardText = (card: PassportCard): string => readLineText(formatCardLine(card));

/**
 * Compares the memory cards with those that the bots have received before. Disables the known ones,
 * because the user may have removed or corrected them since.
 */
export function* disableKnownCards(
  w: Workspace,
  document: MigrationDocument,
  bots: ReadonlyMap<MigrationAgent, string>,
): Generator<undefined, MigrationDocument> {
  const agents: MigrationAgent[] = [];
  for (const agent of document.agents) {
    const { passport } = agent;
    const known = bots.get(agent) ?? '';
    // A bot that was deleted gets everything again.
    const botId = findBot(w, known) && known;
    const hashOf = createTextHasher();
    const cards: PassportCard[] = [];
    for (const { existing_body, ...card } of passport.cards) {
      if (botId && hasReceived(w, botId, hashOf('memory', readCardText(card))))
        cards.push({ ...card, diff_state: 'unchanged', enabled: false });
      else if (botId && existing_body !== undefined)
        cards.push({ ...card, diff_state: 'updated', existing_body });
      else cards.push({ ...card, diff_state: 'new' });
      yield;
    }
    agents.push({ ...agent, passport: { ...passport, cards, is_compared: true } });
  }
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

/** Reads no daily logs, of which a bot can have many years. */
function* readPresentTexts(w: Workspace, botId: string): Generator<undefined, Set<string>> {
  const texts = new Set<string>();
  for (const path of listTopicPaths(w, botId)) {
    for (const line of (findNote(w, botId, path)?.text ?? '').split('\n'))
      texts.add(readLineText(line));
    yield;
  }
  return texts;
}

/**
 * Prepares cards that nobody has reviewed. What the user has deleted or refused returns only if it is
 * switched on in a review.
 */
export function* disableRefusedCards(
  w: Workspace,
  botId: string,
  cards: PassportCard[],
): Generator<undefined> {
  for (const card of cards) {
    card.diff_state = 'new';
    if (hasReceived(w, botId, hashText('refused memory', readCardText(card)))) card.enabled = false;
    yield;
  }
}

/**
 * Gives a bot the enabled memory cards that it has not received before. A known one, which the review
 * has disabled, returns only if the user has switched it on there.
 */
export function* importCards(
  w: Workspace,
  { botId, maker, contents }: PartReceiver,
  cards: PassportCard[],
): Generator<undefined> {
  const hashOf = createTextHasher();
  const hashes = new Map<PassportCard, string>();
  let present: Set<string> | undefined;
  for (const card of cards) {
    const text = readCardText(card);
    const hash = hashOf('memory', text);
    const isKnown = hasReceived(w, botId, hash);
    const isWantedBack = isKnown && card.enabled && card.diff_state === 'unchanged';
    if (isWantedBack) present ??= yield* readPresentTexts(w, botId);
    if (isKnown ? isWantedBack && !present?.has(text) : card.enabled) hashes.set(card, hash);
    else countPart(contents.memories, isKnown ? 'known' : 'switched_off');
    if (!isKnown && !card.enabled) notePart(w, botId, hashText('refused memory', text));
    yield;
  }
  for (const step of writeStartingMemory(w, botId, [...hashes.keys()], maker)) {
    for (const card of step) notePart(w, botId, hashes.get(card) ?? '');
    countPart(contents.memories, 'stored', step.length);
    yield;
  }
}
