import {
  BOLD_RANK,
  COLON_RANK,
  type MemoryBlock,
  PARAGRAPH_RANK,
  plainHeading,
  splitIntoBlocks,
} from './memoryBlocks';
import { isOwnHeading } from './memoryHeadings';
import { findLastSentence, isWholeStatement } from './sentences';
import { cutText, normalizeMessageText } from './text';

interface Heading {
  rank: number;
  /** Empty if the heading says nothing about the statements below it. */
  text: string;
  /** Whether a list stands right below it. Paragraphs after the list do not belong to it. */
  hasList: boolean;
  hasContent: boolean;
}

const MAX_STATEMENT_LENGTH = 2000;
const CHUNK_LENGTH = 1800;
/** In characters, for all headings of a statement together. Even a chunk has room for them. */
const MAX_HEADINGS_LENGTH = 190;
/** A longer heading is also a statement of its own, because it could be shortened. */
const MAX_HEADING_LENGTH = 120;

/** Splits a long text, between words if possible. */
export function splitIntoChunks(text: string, maxLength = CHUNK_LENGTH): string[] {
  const chunks: string[] = [];
  let rest = text;
  while (rest.length > maxLength) {
    const gap = rest.slice(0, maxLength + 1).search(/\s\S*$/);
    const isInsideSurrogatePair = /[\uD800-\uDBFF]/.test(rest[maxLength - 1] ?? '');
    const end = gap > 0 ? gap + 1 : maxLength - Number(isInsideSurrogatePair);
    chunks.push(rest.slice(0, end));
    rest = rest.slice(end);
  }
  return rest ? [...chunks, rest] : chunks;
}

function buildStatements(headings: Heading[], text: string): string[] {
  const path = headings.map((one) => one.text).filter(Boolean);
  const joined = path.map((one) => (/[.!?…]$/.test(one) ? one : `${one}:`)).join(' ');
  const start = joined && `${cutText(joined, MAX_HEADINGS_LENGTH)} `;
  if (start.length + text.length <= MAX_STATEMENT_LENGTH) return [start + text];
  return splitIntoChunks(text).map((chunk) => start + chunk);
}

const getNumber = ({ marker }: MemoryBlock): number => Number.parseInt(marker, 10);

/**
 * Finds the items whose number is only their place in the list. In "3. Mai" it belongs to the text.
 */
function findCountedItems(blocks: MemoryBlock[]): Set<MemoryBlock> {
  const numbers = new Set(blocks.map((block) => `${block.rank} ${getNumber(block)}`));
  const isCounted = (block: MemoryBlock) =>
    [-1, 1].some((step) => numbers.has(`${block.rank} ${getNumber(block) + step}`));
  return new Set(blocks.filter(isCounted));
}

/** Returns the rank of a block that stands above others as their heading. */
function getHeadingRank(block: MemoryBlock, next: MemoryBlock | undefined): number | undefined {
  const { kind, rank, text } = block;
  if (kind === 'heading') return isWholeStatement(text) ? undefined : rank;
  if (!next) return undefined;
  const endsWithColon = text.endsWith(':');
  if (kind === 'paragraph') {
    const isAboveList = next.kind === 'item' && !next.hasGapBefore && !isWholeStatement(text);
    return endsWithColon || isAboveList ? COLON_RANK : undefined;
  }
  if (next.kind !== 'item') return undefined;
  if (next.rank > rank) return rank;
  return endsWithColon && next.rank === rank ? rank - 1 : undefined;
}

/**
 * Splits a memory text into single statements. Each begins with the headings above it, without which
 * it could mean the opposite. A heading is a statement of its own if it ends like a sentence, or if
 * nothing stands below it.
 */
export function splitMemory(memory: string): string[] {
  const blocks = splitIntoBlocks(normalizeMessageText(memory)).filter(({ text }) => text);
  const countedItems = findCountedItems(blocks);
  const found: { statements: string[]; heading?: Heading }[] = [];
  /** The headings to which the next block may belong. */
  let open: Heading[] = [];

  const add = (block: MemoryBlock, rank: number, text: string, heading?: Heading) => {
    const staysOpen = (one: Heading) =>
      one.rank < rank && (block.kind === 'item' || one.rank < BOLD_RANK || !one.hasList);
    open = open.filter(staysOpen);
    for (const one of open) one.hasContent = true;
    found.push({ statements: buildStatements(open, text), heading });
  };

  for (const [at, block] of blocks.entries()) {
    const { kind, marker } = block;
    const next = blocks[at + 1];
    const hasNumber = getNumber(block) > 0 && !countedItems.has(block);
    const text = (hasNumber ? marker : '') + block.text.replace(/^#{1,6}\s+/, '');
    const headingRank = getHeadingRank(block, next);
    if (headingRank === undefined) {
      const isSentence = kind === 'heading' && block.rank >= BOLD_RANK;
      add(block, isSentence ? PARAGRAPH_RANK : block.rank, text);
      continue;
    }
    const start = kind === 'paragraph' ? findLastSentence(text) : 0;
    if (start > 0) add(block, PARAGRAPH_RANK, text.slice(0, start).trim());
    const label = plainHeading(text.slice(start));
    const isOwn = isOwnHeading(label);
    const heading: Heading = {
      rank: headingRank,
      text: isOwn ? '' : cutText(label, MAX_HEADING_LENGTH),
      hasList: next?.kind === 'item',
      hasContent: isOwn,
    };
    const isStatement = isWholeStatement(label) || label.length > MAX_HEADING_LENGTH;
    add(block, headingRank, text.slice(start), isStatement ? undefined : heading);
    open.push(heading);
  }
  return found.flatMap(({ statements, heading }) => (heading?.hasContent ? [] : statements));
}
