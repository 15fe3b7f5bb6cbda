import { countPart } from '../../src/engine/migration/importContents';
import type {
  FormerCard,
  MigrationAgent,
  MigrationDocument,
  PassportCard,
} from '../../src/engine/migration/migrationDocument';
import { hashOf } from '../base/ids';
import type { Workspace } from '../context';
import {
  addPartNote,
  markReplaced,
  matchParts,
  type PartKey,
  type PartNote,
  type PartReceiver,
  readPartNotes,
} from './importedParts';
import { formatCardLine, type NoteLine, NoteLines } from './NoteLines';
import { replaceLines, writeStartingMemory } from './startingMemory';

/** Removed memories must not stay readable, so only the hashes of the cards are stored. */
const hashFormerCard = ({ id, body }: Pick<FormerCard, 'id' | 'body'>): string =>
  hashOf(`${id}\0${body}`);

/** The id of a card identifies its text, except in documents of earlier versions. */
const hashCard = (card: PassportCard): string =>
  card.former ? hashOf(card.id) : hashFormerCard(card);

/** Returns the hashes under which a bot can have received a card, the present one first. */
export const listCardVersions = (card: PassportCard): string[] => [
  hashCard(card),
  ...(card.former ?? []).map(hashFormerCard),
];

interface ComparedCard extends PartKey {
  card: PassportCard;
  /** "changed": the bot has received an earlier text. */
  state: 'new' | 'changed' | 'known';
  note?: PartNote;
  /** Where the text or its earlier form stands. Absent if the user has changed or deleted it. */
  line?: NoteLine;
  /** Whether the text itself stands there. */
  isStanding: boolean;
}

/** Compares memory cards with what the bot has received before, from whatever device. */
function* compareCards(
  w: Workspace,
  botId: string,
  cards: PassportCard[],
): Generator<undefined, ComparedCard[]> {
  const notes = yield* readPartNotes(w, botId, 'memory');
  const lines = yield* NoteLines.read(w, botId);
  const versions = new Map(notes.map((note) => [note.version, note]));
  const used = new Set<PartNote>();
  const compared: ComparedCard[] = [];
  for (const card of cards) {
    const [version = '', ...formerVersions] = listCardVersions(card);
    const former = formerVersions.map((one) => versions.get(one)).find(Boolean);
    const note = versions.get(version) ?? former;
    if (note) used.add(note);
    const hasFormerLine = note ? note === former : card.diff_state === 'unchanged';
    const own = lines.findCard(card);
    const line =
      own ??
      lines.findEarlierText(card) ??
      lines.findHash(note?.item ?? '') ??
      (hasFormerLine ? card.former?.map((one) => lines.findCard(one)).find(Boolean) : undefined);
    const isKnown = note || own || card.diff_state === 'unchanged';
    const { existing_id: id = '', existing_body: body = '' } = card;
    const isChanged =
      line || versions.has(hashOf(id)) || versions.has(hashFormerCard({ id, body }));
    const state = isKnown ? 'known' : isChanged ? 'changed' : 'new';
    const name = hashOf(card.title);
    compared.push({ card, name, version, state, note, line, isStanding: own !== undefined });
    yield;
  }
  const rest = compared.filter(({ state }) => state !== 'known');
  const unused = notes.filter((note) => !used.has(note));
  for (const [one, note] of yield* matchParts(rest, unused)) {
    Object.assign(one, { state: 'changed', note, line: one.line ?? lines.findHash(note.item) });
  }
  return compared;
}

/** The version of a note which says that the bot has memories that nobody has noted. */
const UNNOTED = '';

/** Whether an early version has imported memories without noting them. Only the page knows them. */
const hasUnnotedCards = (w: Workspace, botId: string): boolean =>
  w.db.first(
    "SELECT 1 FROM importedParts WHERE botId = ? AND kind = 'memory' AND version = ?",
    ...[botId, UNNOTED],
  ) !== undefined;

const forgetVersion = (w: Workspace, botId: string, version: string) =>
  w.db.run(
    "DELETE FROM importedParts WHERE botId = ? AND kind = 'memory' AND version = ?",
    ...[botId, version],
  );

/**
 * Compares the memory cards with those that the bots have received before. Disables the known ones,
 * because the user may have removed or corrected them since. A changed one also stays disabled if
 * its earlier text is gone here.
 */
export function* disableKnownCards(
  w: Workspace,
  document: MigrationDocument,
  bots: ReadonlyMap<MigrationAgent, string>,
): Generator<undefined, MigrationDocument> {
  const agents: MigrationAgent[] = [];
  for (const agent of document.agents) {
    const { passport } = agent;
    const botId = bots.get(agent);
    if (botId && hasUnnotedCards(w, botId)) {
      agents.push(agent);
      continue;
    }
    const compared = botId ? yield* compareCards(w, botId, passport.cards) : [];
    const states = new Map(compared.map((one) => [one.card, one]));
    const cards = passport.cards.map((card): PassportCard => {
      const { state = 'new', line } = states.get(card) ?? {};
      if (state === 'known') return { ...card, diff_state: 'unchanged', enabled: false };
      if (state === 'new') return { ...card, diff_state: 'new', existing_body: undefined };
      const existing_body =
        card.existing_body ?? line?.text.replace(/^- (\*\*.*?\*\* — )?/, '') ?? '';
      return { ...card, diff_state: 'updated', existing_body, enabled: line !== undefined };
    });
    agents.push({ ...agent, passport: { ...passport, cards, is_compared: true } });
    yield;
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

/**
 * Notes that a bot has received a card. Its former ones are forgotten, because other cards can have
 * the same ones: "Nuts" may be an allergy today, and a favourite tomorrow.
 */
function noteCard(w: Workspace, botId: string, { card, name, version, state, note }: ComparedCard) {
  if (note && state === 'changed') markReplaced(w, note);
  for (const one of listCardVersions(card)) forgetVersion(w, botId, one);
  const item = hashOf(formatCardLine(card));
  addPartNote(w, botId, 'memory', { name, version, item, content: '' });
}

/** Says what has become of a card that was not stored. */
function explainRest({ state, line }: ComparedCard): 'known' | 'kept' | 'switched_off' {
  if (state !== 'new' && !line) return 'kept';
  return state === 'known' ? 'known' : 'switched_off';
}

/**
 * Gives a bot the enabled memory cards of an import, and counts what has become of all cards. Those
 * that it has received before return only if the review has shown that to the user.
 */
export function* importCards(
  w: Workspace,
  { botId, maker, contents }: PartReceiver,
  cards: PassportCard[],
): Generator<undefined> {
  const compared = yield* compareCards(w, botId, cards);
  const byCard = new Map(compared.map((one) => [one.card, one]));
  yield;
  const wanted = new Set<ComparedCard>();
  const unnoted = new Set<ComparedCard>();
  /** Several memories can share a line that an earlier import wrote without their headings. */
  const replacements = new Map<NoteLine, PassportCard[]>();
  for (const one of compared) {
    const { card, state, line, note, version } = one;
    const isReviewed = card.diff_state !== 'new' || card.existing_body !== undefined;
    if (card.enabled && (isReviewed || state === 'new' || (state === 'changed' && line)))
      wanted.add(one);
    if (note?.version !== version && (state === 'known' || wanted.has(one))) unnoted.add(one);
    if (line && (wanted.has(one) || unnoted.has(one))) {
      const others = replacements.get(line);
      if (others) others.push(card);
      else replacements.set(line, [card]);
    }
    yield;
  }
  for (const { line, isStanding } of compared)
    if (line && isStanding && replacements.get(line)?.length === 1) replacements.delete(line);
  yield;
  const stored = new Set<ComparedCard>();
  const fresh = [...wanted].filter(({ line }) => !line).map(({ card }) => card);
  for (const steps of [
    replaceLines(w, botId, replacements, maker),
    writeStartingMemory(w, botId, fresh, maker),
  ]) {
    for (const step of steps) {
      for (const one of step.flatMap((card) => byCard.get(card) ?? [])) {
        if (wanted.has(one)) stored.add(one);
        noteCard(w, botId, one);
        unnoted.delete(one);
      }
      yield;
    }
  }
  for (const one of unnoted) {
    noteCard(w, botId, one);
    yield;
  }
  // If the import is interrupted before, the next one needs the page again.
  if (cards.length > 0) forgetVersion(w, botId, UNNOTED);
  for (const one of compared)
    countPart(contents.memories, stored.has(one) ? 'stored' : explainRest(one));
}
