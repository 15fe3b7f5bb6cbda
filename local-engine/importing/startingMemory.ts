import { MAIN_NOTE } from '../../src/engine/memoryPaths';
import { CARD_CATEGORY_HEADINGS } from '../../src/engine/migration/memoryHeadings';
import type { FormerCard, PassportCard } from '../../src/engine/migration/migrationDocument';
import { collapseText } from '../../src/engine/migration/text';
import type { Workspace } from '../context';
import {
  changeNote,
  findNote,
  listNotes,
  MAIN_NOTE_LIMIT,
  truncateText,
} from '../workspaces/memory/memory';

/**
 * Imported memory fills only half of the main note, so that the bot has room for its own entries.
 */
const INITIAL_BUDGET = {
  maxLines: MAIN_NOTE_LIMIT.maxLines / 2,
  maxBytes: MAIN_NOTE_LIMIT.maxBytes / 2,
};
/** The size limit of a note about a single topic. */
const MAX_NOTE_BYTES = 200 * 1024;
const MAX_LINE_LENGTH = 20_000;
/** The client stores only this many characters of a card's earlier text. */
const REMEMBERED_LENGTH = 600;

const inOneLine = (text: string) => text.replace(/(?<!\s)\s*\n\s*/g, ' ').trim();
const formatTitle = ({ title }: FormerCard) => `- **${inOneLine(title)}**`;

function formatCardLine(card: FormerCard): string {
  const [title, body] = [inOneLine(card.title), inOneLine(card.body)];
  // The body often repeats the title.
  return body.includes(title.replace(/…$/, '')) ? `- ${body}` : `${formatTitle(card)} — ${body}`;
}

/** Returns the headings with which the text of a card begins. */
const headingsOf = ({ body, former: [plain] = [] }: PassportCard): string =>
  plain && body.endsWith(plain.body) ? body.slice(0, -plain.body.length) : '';

function writeNote(w: Workspace, botId: string, path: string, text: string): void {
  changeNote(w, botId, { path, text, actor: 'user' });
}

/**
 * Lines that an earlier import wrote without the headings of their memories get them, if they still
 * stand as they came. Several memories can share such a line, and all of them take its place.
 */
export function addMissingHeadings(w: Workspace, botId: string, cards: PassportCard[]): void {
  const linesByFormer = new Map<string, string[]>();
  for (const card of cards) {
    for (const former of new Set(card.former?.map(formatCardLine))) {
      const lines = linesByFormer.get(former);
      if (lines) lines.push(formatCardLine(card));
      else linesByFormer.set(former, [formatCardLine(card)]);
    }
  }
  const notes = listNotes(w, botId).map(({ path }) => ({
    path,
    lines: (findNote(w, botId, path)?.text ?? '').split('\n'),
  }));
  const standing = new Set(notes.flatMap(({ lines }) => lines));
  for (const { path, lines } of notes) {
    const changed = lines.flatMap((line) => {
      const current = linesByFormer.get(line)?.filter((one) => one === line || !standing.has(one));
      return current?.length ? current : [line];
    });
    const text = changed.join('\n');
    // A note that would become too large stays as it is.
    if (text !== lines.join('\n') && Buffer.byteLength(text) <= MAX_NOTE_BYTES) {
      writeNote(w, botId, path, text);
    }
  }
}

/** Returns a function that finds a card in the notes of a bot, capitals and blanks aside. */
export function createCardFinder(w: Workspace, botId: string): (card: PassportCard) => boolean {
  const simplify = (line: string) => collapseText(line).toLowerCase();
  const texts = listNotes(w, botId).map(({ path }) => findNote(w, botId, path)?.text ?? '');
  const lines = new Set(texts.flatMap((text) => text.split('\n').map(simplify)));
  return (card) => lines.has(simplify(formatCardLine(card)));
}

/** The part of a line by which a card with this title is found. */
const titleKeyOf = (line: string): string => line.split('** — ', 1)[0] ?? '';
/** The part of a line by which a card with this text is found. */
const bodyKeyOf = (line: string): string => line.slice(0, REMEMBERED_LENGTH);

/**
 * The lines of all notes of a bot. Lines are found by an index, because an import can have
 * thousands of cards.
 */
export class NoteLines {
  private readonly lines: { path: string; text: string }[];
  private readonly indexes = new Map<string, number[]>();
  private readonly changedPaths = new Set<string>();

  constructor(
    private readonly w: Workspace,
    private readonly botId: string,
  ) {
    this.lines = listNotes(w, botId).flatMap(({ path }) =>
      (findNote(w, botId, path)?.text ?? '').split('\n').map((text) => ({ path, text })),
    );
    for (const [index, { text }] of this.lines.entries()) this.addToIndex(text, index);
  }

  has(text: string): boolean {
    return this.find(bodyKeyOf(text), (line) => line === text) !== undefined;
  }

  /** Returns the number of the line with the earlier text of a changed card, or undefined. */
  findEarlierText(card: PassportCard): number | undefined {
    const { existing_body: oldBody } = card;
    if (!oldBody) return undefined;
    const isCut = oldBody.length >= REMEMBERED_LENGTH;
    // The text may have been remembered without its headings.
    const oldLines = [oldBody, headingsOf(card) + oldBody].map((one) => `- ${inOneLine(one)}`);
    const start = `${formatTitle(card)} — `;
    const places = [
      ...oldLines.map((old) =>
        this.find(bodyKeyOf(old), (line) => line === old || (isCut && line.startsWith(old))),
      ),
      this.find(titleKeyOf(start), (line) => line.startsWith(start)),
    ];
    const found = places.filter((index) => index !== undefined);
    return found.length > 0 ? Math.min(...found) : undefined;
  }

  /** Replaces the earlier text of a changed card. Returns false if no note contains it. */
  replaceCard(card: PassportCard): boolean {
    const index = this.findEarlierText(card) ?? -1;
    const line = this.lines[index];
    if (!line) return false;
    line.text = formatCardLine(card);
    this.addToIndex(line.text, index);
    this.changedPaths.add(line.path);
    return true;
  }

  save(): void {
    for (const path of this.changedPaths) {
      const lines = this.lines.filter((line) => line.path === path).map(({ text }) => text);
      writeNote(this.w, this.botId, path, lines.join('\n'));
    }
  }

  private addToIndex(text: string, index: number): void {
    for (const key of new Set([bodyKeyOf(text), titleKeyOf(text)])) {
      const known = this.indexes.get(key);
      if (known) known.push(index);
      else this.indexes.set(key, [index]);
    }
  }

  private find(key: string, isWanted: (line: string) => boolean): number | undefined {
    return this.indexes.get(key)?.find((index) => isWanted(this.lines[index]?.text ?? ''));
  }
}

/**
 * Adds imported memory cards to a bot's notes. The main note, which every conversation includes,
 * gets as much as fits; the rest goes into separate notes. Returns the new and changed cards.
 */
export function writeStartingMemory(
  w: Workspace,
  botId: string,
  cards: PassportCard[],
  maker: string,
): PassportCard[] {
  const notes = new NoteLines(w, botId);
  const missing = cards.filter((card) => !notes.has(formatCardLine(card)));
  const fresh = missing.filter((card) => !notes.replaceCard(card));
  notes.save();
  for (const [category, heading] of Object.entries(CARD_CATEGORY_HEADINGS)) {
    const lines = fresh.filter((card) => card.category === category).map(formatCardLine);
    if (lines.length === 0) continue;
    const main = findNote(w, botId, MAIN_NOTE)?.text ?? '';
    const extended = `${main.trimEnd()}\n\n## ${heading}\n\n${lines.join('\n')}\n`.trimStart();
    if (truncateText(extended, INITIAL_BUDGET) === extended)
      writeNote(w, botId, MAIN_NOTE, extended);
    else writeTopic(w, botId, `${category}s-from-${maker}`, lines);
  }
  return missing;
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
    let room = MAX_NOTE_BYTES - Buffer.byteLength(before);
    const added: string[] = [];
    for (const line of lines.slice(written, written + MAX_NOTE_BYTES)) {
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
