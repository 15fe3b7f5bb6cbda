import { MAIN_NOTE } from '../../src/engine/memoryPaths';
import type { PassportCard } from '../../src/engine/migration/document';
import { CARD_CATEGORY_HEADINGS } from '../../src/engine/migration/passport';
import type { Workspace } from '../context';
import { BUDGET, changeNote, cutToBudget, findNote, listNotes } from '../homes/memory/memory';

/** Leaves room for what the bot will note itself. */
const FIRST = { maxLines: BUDGET.maxLines / 2, maxBytes: BUDGET.maxBytes / 2 };
/** Of one note about a single topic. */
const TOPIC_BYTES = 200 * 1024;
const LONGEST_LINE = 20_000;
/** As much as a device remembers of a card. */
const REMEMBERED = 600;

const inOneLine = (text: string) => text.replace(/(?<!\s)\s*\n\s*/g, ' ').trim();
const headOf = ({ title }: PassportCard) => `- **${inOneLine(title)}**`;

function lineOf(card: PassportCard): string {
  const [title, body] = [inOneLine(card.title), inOneLine(card.body)];
  // The title is often only a part of what follows.
  return body.includes(title.replace(/…$/, '')) ? `- ${body}` : `${headOf(card)} — ${body}`;
}

function write(w: Workspace, botId: string, path: string, text: string): void {
  changeNote(w, botId, { path, text, actor: 'user' });
}

/** Puts what a card says now in the place of what it has said before. */
function correct(w: Workspace, botId: string, card: PassportCard): boolean {
  const before = card.existing_body && inOneLine(card.existing_body);
  if (!before) return false;
  const isBefore = (line: string) =>
    line === `- ${before}` ||
    (before.length >= REMEMBERED && line.startsWith(`- ${before}`)) ||
    line.startsWith(`${headOf(card)} — `);
  for (const { path } of listNotes(w, botId)) {
    const lines = findNote(w, botId, path)?.text.split('\n') ?? [];
    const at = lines.findIndex(isBefore);
    if (at < 0) continue;
    lines[at] = lineOf(card);
    write(w, botId, path, lines.join('\n'));
    return true;
  }
  return false;
}

/** Writes what a bot is to know from another assistant into its notes: as much as every conversation
 * can carry into the main one, the rest into notes of their own. Gives how many cards were new. */
export function writeStartingMemory(
  w: Workspace,
  botId: string,
  cards: PassportCard[],
  maker: string,
): number {
  const texts = listNotes(w, botId).map(({ path }) => findNote(w, botId, path)?.text ?? '');
  const known = new Set(texts.flatMap((text) => text.split('\n')));
  const fresh = cards.filter((card) => !known.has(lineOf(card)) && !correct(w, botId, card));
  for (const [category, heading] of Object.entries(CARD_CATEGORY_HEADINGS)) {
    const lines = fresh.filter((card) => card.category === category).map(lineOf);
    if (lines.length === 0) continue;
    const main = findNote(w, botId, MAIN_NOTE)?.text ?? '';
    const grown = `${main.trimEnd()}\n\n## ${heading}\n\n${lines.join('\n')}\n`.trimStart();
    if (cutToBudget(grown, FIRST) === grown) write(w, botId, MAIN_NOTE, grown);
    else writeTopic(w, botId, `${category}s-from-${maker}`, lines);
  }
  return fresh.length;
}

/** Adds lines to a note, and to further ones when it is full. */
export function writeTopic(w: Workspace, botId: string, name: string, lines: string[]): void {
  const rest = lines.map((line) => line.slice(0, LONGEST_LINE));
  for (let number = 1; rest.length > 0; number++) {
    const path = `memory/${name}${number > 1 ? `-${number}` : ''}.md`;
    const before = findNote(w, botId, path)?.text ?? '';
    let room = TOPIC_BYTES - Buffer.byteLength(before);
    const fitting = rest.findIndex((line) => {
      room -= Buffer.byteLength(line) + 1;
      return room < 0;
    });
    const added = rest.splice(0, fitting < 0 ? rest.length : fitting);
    if (added.length > 0) write(w, botId, path, `${before}${added.join('\n')}\n`);
  }
}
