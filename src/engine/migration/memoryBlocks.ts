import { collapseText } from './text';

/** An item of a list without its marker, a heading, or a paragraph. */
export interface MemoryBlock {
  kind: 'heading' | 'paragraph' | 'item';
  /** Blocks with a higher rank belong to the heading above them. */
  rank: number;
  text: string;
  /** What stands before an item, such as "- " or "1. ". */
  marker: string;
  hasGapBefore: boolean;
}

/** Markdown headings have the ranks 1 to 6. */
export const BOLD_RANK = 7;
const ITALIC_RANK = 8;
/** The rank of a paragraph that announces the next blocks. */
export const COLON_RANK = 9;
export const PARAGRAPH_RANK = 10;
/** Each column of indentation adds 2. The ranks in between are for items that announce others. */
const ITEM_RANK = 12;

const listItem = /^(\s*)((?:[-*•·]|\d+[.)])\s+)(.*)$/;
const markdownHeading = /^(#{1,6})\s+(.*?)\s*#*$/;
/** Matches a whole line in bold or italics. */
const emphasis = /^(?:(\*{1,3})([^*\n]+)\1|(_{1,3})([^_\n]+)\3):?$/;
/** Matches blank lines, horizontal rules and headings without text, if the line is trimmed. */
const emptyLine = /^(?:(?:-\s*){3,}|(?:\*\s*){3,}|_{3,}|#{1,6})?$/;
const codeFence = /^\s*(?:```|~~~)[^`]*$/;

/** Returns the text of a heading without its formatting and its colon. */
export function plainHeading(text: string): string {
  const line = collapseText(text);
  const inner = markdownHeading.exec(line)?.[2] ?? line;
  const [, , starred, , underlined] = emphasis.exec(inner) ?? [];
  return (starred ?? underlined ?? inner).replace(/ ?:$/, '');
}

function getHeadingRank(line: string): number | undefined {
  const [, level] = markdownHeading.exec(line) ?? [];
  if (level) return level.length;
  const [, stars, , underscores] = emphasis.exec(line) ?? [];
  const marks = stars ?? underscores;
  if (!marks) return undefined;
  return marks.length > 1 ? BOLD_RANK : ITALIC_RANK;
}

/** Returns the numbers of the lines that continue a block of code. */
function findCode(lines: string[]): Set<number> {
  const fences = lines.flatMap((line, at) => (codeFence.test(line) ? [at] : []));
  const code = new Set<number>();
  for (let next = 0; next + 1 < fences.length; next += 2) {
    const [start, end] = fences.slice(next, next + 2) as [number, number];
    for (let at = start + 1; at <= end; at++) code.add(at);
  }
  return code;
}

/** Splits a memory text into its blocks. */
export function splitIntoBlocks(text: string): MemoryBlock[] {
  const lines = text.split('\n');
  const code = findCode(lines);
  const blocks: MemoryBlock[] = [];
  /** The empty lines after the last block. */
  let gap = '';

  const add = (kind: MemoryBlock['kind'], rank: number, text: string, marker = '') => {
    blocks.push({ kind, rank, text, marker, hasGapBefore: gap !== '' });
    gap = '';
  };
  /** Whether the line belongs to the block above it. */
  const isContinued = (at: number): boolean => {
    const [last, line = ''] = [blocks.at(-1), lines[at]];
    if (!last || last.kind === 'heading') return false;
    if (last.kind === 'item' && /^\s/.test(line)) return true;
    // A line such as "Likes:" right after an item begins another list.
    const next = lines.slice(at + 1, at + 3).find((one) => one.trim());
    const beginsList = line.trimEnd().endsWith(':') && listItem.test(next ?? '');
    return gap === '' && !(last.kind === 'item' && beginsList);
  };

  for (const [at, line] of lines.entries()) {
    const last = blocks.at(-1);
    const [, indent = '', marker = '', content = ''] = listItem.exec(line) ?? [];
    const headingRank = getHeadingRank(line.trimEnd());
    const isNew = !code.has(at) && (marker || headingRank || !isContinued(at));
    if (emptyLine.test(line.trim()) && !code.has(at)) gap += `\n${line}`;
    else if (last && !isNew) {
      last.text += `${gap}\n${line}`;
      gap = '';
    } else if (marker) {
      const { length } = indent.replaceAll('\t', '    ');
      add('item', ITEM_RANK + 2 * length, content, marker);
    } else if (headingRank) add('heading', headingRank, line);
    else add('paragraph', PARAGRAPH_RANK, line);
  }
  return blocks.map((block) => ({ ...block, text: block.text.trim() }));
}
