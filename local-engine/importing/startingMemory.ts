import { MAIN_NOTE } from '../../src/engine/memoryPaths';
import type { PassportCard } from '../../src/engine/migration/migrationDocument';
import { CARD_CATEGORY_HEADINGS } from '../../src/engine/migration/passport';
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
const formatTitle = ({ title }: PassportCard) => `- **${inOneLine(title)}**`;

function formatCardLine(card: PassportCard): string {
  const [title, body] = [inOneLine(card.title), inOneLine(card.body)];
  // The body often repeats the title.
  return body.includes(title.replace(/…$/, '')) ? `- ${body}` : `${formatTitle(card)} — ${body}`;
}

function writeNote(w: Workspace, botId: string, path: string, text: string): void {
  changeNote(w, botId, { path, text, actor: 'user' });
}

/** Replaces the earlier text of a changed card. Returns false if no note contains it. */
function replaceCard(w: Workspace, botId: string, card: PassportCard): boolean {
  const oldBody = card.existing_body && inOneLine(card.existing_body);
  if (!oldBody) return false;
  const isBefore = (line: string) =>
    line === `- ${oldBody}` ||
    (oldBody.length >= REMEMBERED_LENGTH && line.startsWith(`- ${oldBody}`)) ||
    line.startsWith(`${formatTitle(card)} — `);
  for (const { path } of listNotes(w, botId)) {
    const lines = findNote(w, botId, path)?.text.split('\n') ?? [];
    const at = lines.findIndex(isBefore);
    if (at < 0) continue;
    lines[at] = formatCardLine(card);
    writeNote(w, botId, path, lines.join('\n'));
    return true;
  }
  return false;
}

/**
 * Adds imported memory cards to a bot's notes. The main note, which every conversation includes,
 * gets as much as fits; the rest goes into separate notes. Returns the number of new cards.
 */
export function writeStartingMemory(
  w: Workspace,
  botId: string,
  cards: PassportCard[],
  maker: string,
): number {
  const texts = listNotes(w, botId).map(({ path }) => findNote(w, botId, path)?.text ?? '');
  const known = new Set(texts.flatMap((text) => text.split('\n')));
  const fresh = cards.filter(
    (card) => !known.has(formatCardLine(card)) && !replaceCard(w, botId, card),
  );
  for (const [category, heading] of Object.entries(CARD_CATEGORY_HEADINGS)) {
    const lines = fresh.filter((card) => card.category === category).map(formatCardLine);
    if (lines.length === 0) continue;
    const main = findNote(w, botId, MAIN_NOTE)?.text ?? '';
    const extended = `${main.trimEnd()}\n\n## ${heading}\n\n${lines.join('\n')}\n`.trimStart();
    if (truncateText(extended, INITIAL_BUDGET) === extended)
      writeNote(w, botId, MAIN_NOTE, extended);
    else writeTopic(w, botId, `${category}s-from-${maker}`, lines);
  }
  return fresh.length;
}

/** Appends lines to a note, and continues in further notes when it is full. */
export function writeTopic(w: Workspace, botId: string, name: string, lines: string[]): void {
  const rest = lines.map((line) => line.slice(0, MAX_LINE_LENGTH));
  for (let number = 1; rest.length > 0; number++) {
    const path = `memory/${name}${number > 1 ? `-${number}` : ''}.md`;
    const before = findNote(w, botId, path)?.text ?? '';
    let room = MAX_NOTE_BYTES - Buffer.byteLength(before);
    const fitting = rest.findIndex((line) => {
      room -= Buffer.byteLength(line) + 1;
      return room < 0;
    });
    const added = rest.splice(0, fitting < 0 ? rest.length : fitting);
    if (added.length > 0) writeNote(w, botId, path, `${before}${added.join('\n')}\n`);
  }
}
