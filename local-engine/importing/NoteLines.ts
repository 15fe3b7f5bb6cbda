import type { FormerCard, PassportCard } from '../../src/engine/migration/migrationDocument';
import { hashOf } from '../base/ids';
import type { Workspace } from '../context';
import { findNote, listTopicPaths } from '../workspaces/memory/memory';

export const MAX_LINE_LENGTH = 20_000;
/** The client stores only this many characters of a card's earlier text. */
const REMEMBERED_LENGTH = 600;

const inOneLine = (text: string) => text.replace(/(?<!\s)\s*\n\s*/g, ' ').trim();
const formatTitle = ({ title }: FormerCard) => `- **${inOneLine(title)}**`;

/** Returns the line of a card in the notes of its bot. */
export function formatCardLine(card: FormerCard): string {
  const [title, body] = [inOneLine(card.title), inOneLine(card.body)];
  // The body often repeats the title.
  const isRepeated = body.includes(title.replace(/…$/, ''));
  return (isRepeated ? `- ${body}` : `${formatTitle(card)} — ${body}`).slice(0, MAX_LINE_LENGTH);
}

/** Returns the headings with which the text of a card begins. */
const headingsOf = ({ body, former: [plain] = [] }: PassportCard): string =>
  plain && body.endsWith(plain.body) ? body.slice(0, -plain.body.length) : '';

/** The part of a line by which a card with this title is found. */
const titleKeyOf = (line: string): string => line.split('** — ', 1)[0] ?? '';
/** The part of a line by which a card with this text is found. */
const bodyKeyOf = (line: string): string => line.slice(0, REMEMBERED_LENGTH);

export interface NoteLine {
  path: string;
  text: string;
}

/** How many lines are read without a pause. */
const BATCH_SIZE = 1000;

/**
 * Finds lines in the notes of a bot by an index, because an import can have thousands of cards.
 * Imports write no daily logs, so these are not read.
 */
export class NoteLines {
  private readonly index = new Map<string, NoteLine[]>();

  static *read(w: Workspace, botId: string): Generator<undefined, NoteLines> {
    const lines = new NoteLines();
    for (const path of listTopicPaths(w, botId)) {
      for (const [at, text] of (findNote(w, botId, path)?.text ?? '').split('\n').entries()) {
        if (text.startsWith('- ')) lines.add({ path, text });
        if (at % BATCH_SIZE === 0) yield;
      }
    }
    return lines;
  }

  findHash(hash: string): NoteLine | undefined {
    return this.index.get(hash)?.[0];
  }

  findCard(card: FormerCard): NoteLine | undefined {
    return this.findHash(hashOf(formatCardLine(card)));
  }

  /** Finds the earlier text of a changed card, which the page has remembered. */
  findEarlierText(card: PassportCard): NoteLine | undefined {
    const { existing_body: oldBody } = card;
    if (!oldBody) return undefined;
    const isCut = oldBody.length >= REMEMBERED_LENGTH;
    // The text may have been remembered without its headings.
    const oldLines = [oldBody, headingsOf(card) + oldBody].map((one) => `- ${inOneLine(one)}`);
    for (const old of oldLines) {
      const isOld = (line: string) => line === old || (isCut && line.startsWith(old));
      const found = this.find(bodyKeyOf(old), isOld);
      if (found) return found;
    }
    const start = `${formatTitle(card)} — `;
    return this.find(titleKeyOf(start), (line) => line.startsWith(start));
  }

  private add(line: NoteLine): void {
    const { text } = line;
    for (const key of new Set([hashOf(text), bodyKeyOf(text), titleKeyOf(text)])) {
      const known = this.index.get(key);
      if (known) known.push(line);
      else this.index.set(key, [line]);
    }
  }

  private find(key: string, isWanted: (line: string) => boolean): NoteLine | undefined {
    return this.index.get(key)?.find(({ text }) => isWanted(text));
  }
}
