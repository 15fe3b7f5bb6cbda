import { MAIN_NOTE } from '../../src/engine/memoryPaths';
import { CARD_CATEGORY_HEADINGS } from '../../src/engine/migration/memoryHeadings';
import type { PassportCard } from '../../src/engine/migration/migrationDocument';
import type { Workspace } from '../context';
import { changeNote, findNote, MAIN_NOTE_LIMIT, truncateText } from '../workspaces/memory/memory';

/** In characters. A note cuts longer lines. */
export const MAX_LINE_LENGTH = 20_000;

const inOneLine = (text: string) => text.replace(/(?<!\s)\s*\n\s*/g, ' ').trim();

/** Returns the line of a card in the notes of its bot. */
export function formatCardLine(card: Pick<PassportCard, 'title' | 'body'>): string {
  const [title, body] = [inOneLine(card.title), inOneLine(card.body)];
  // The body often repeats the title.
  const isRepeated = body.includes(title.replace(/…$/, ''));
  return (isRepeated ? `- ${body}` : `- **${title}** — ${body}`).slice(0, MAX_LINE_LENGTH);
}

/**
 * Imported memory fills only half of the main note, so that the bot has room for its own entries.
 */
const INITIAL_BUDGET = {
  maxLines: MAIN_NOTE_LIMIT.maxLines / 2,
  maxBytes: MAIN_NOTE_LIMIT.maxBytes / 2,
};
/** Leaves the user some room in each note about a single topic. */
const TOPIC_BYTES = 200 * 1024;

/** The cards that are written in one step. */
const STEP = { cards: 500, characters: 100_000 };

function writeNote(w: Workspace, botId: string, path: string, text: string): void {
  changeNote(w, botId, { path, text, actor: 'user' });
}

function* splitIntoSteps(cards: PassportCard[]): Generator<PassportCard[]> {
  let [first, length] = [0, 0];
  for (const [index, { body }] of cards.entries()) {
    length += body.length;
    const isFull = length > STEP.characters || index - first >= STEP.cards;
    if (!isFull && index < cards.length - 1) continue;
    yield cards.slice(first, index + 1);
    [first, length] = [index + 1, 0];
  }
}

/**
 * Adds memory cards to a bot's notes. The main note, which every conversation includes, gets as much
 * as fits; the rest goes into separate notes. Yields the cards of each step after writing them.
 */
export function* writeStartingMemory(
  w: Workspace,
  botId: string,
  cards: PassportCard[],
  maker: string,
): Generator<PassportCard[]> {
  for (const [category, heading] of Object.entries(CARD_CATEGORY_HEADINGS)) {
    const own = cards.filter((card) => card.category === category);
    if (own.length === 0) continue;
    const main = findNote(w, botId, MAIN_NOTE)?.text ?? '';
    const lines = own.slice(0, INITIAL_BUDGET.maxLines).map(formatCardLine).join('\n');
    const extended = `${main.trimEnd()}\n\n## ${heading}\n\n${lines}\n`.trimStart();
    const isFitting = truncateText(extended, INITIAL_BUDGET) === extended;
    if (isFitting && own.length < INITIAL_BUDGET.maxLines) {
      writeNote(w, botId, MAIN_NOTE, extended);
      yield own;
      continue;
    }
    let note = 1;
    for (const part of splitIntoSteps(own)) {
      const topic = `${category}s-from-${maker}`;
      note = writeTopic(w, botId, topic, part.map(formatCardLine), note);
      yield part;
    }
  }
}

/**
 * Appends lines to a note, and continues in further notes when it is full. To add more later,
 * begin with the returned number of the last note.
 */
export function writeTopic(
  w: Workspace,
  botId: string,
  name: string,
  lines: string[],
  first = 1,
): number {
  let written = 0;
  for (let number = first; ; number++) {
    const path = `memory/${name}${number > 1 ? `-${number}` : ''}.md`;
    const before = findNote(w, botId, path)?.text ?? '';
    let room = TOPIC_BYTES - Buffer.byteLength(before);
    const added: string[] = [];
    for (const line of lines.slice(written, written + TOPIC_BYTES)) {
      const fitting = line.slice(0, MAX_LINE_LENGTH);
      room -= Buffer.byteLength(fitting) + 1;
      if (room < 0) break;
      added.push(fitting);
    }
    written += added.length;
    if (added.length > 0) writeNote(w, botId, path, `${before}${added.join('\n')}\n`);
    if (written === lines.length) return number;
  }
}
