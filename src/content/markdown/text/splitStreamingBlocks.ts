import { container } from '../../rich/formulas';
import { closingFence, fenceOpening } from './fences';

const listMarker = /^ {0,3}(?:[-*+]|\d{1,9}[.)])(?: {1,4}(?! )|(?=[ \t]|$))/;
const noteDefinition = /^ {0,3}\[\^[^\]\s]+\]:/;
const indentedCode = /^(?: {4}| {0,3}\t)/;

const lineEnd = (text: string, from: number) => {
  const end = text.indexOf('\n', from);
  return end < 0 ? text.length : end;
};

const formulaAtStart = new RegExp(`^${container}(\\$\\$|\\\\\\[)(.*)`);
const formulaAtEnd = /(?:^|[^$\\])(\$\$|\\\[)[ \t]*$/;

/** The end of the line in which a display formula closes, or -1 when none begins here. */
function endOfFormula(text: string, line: string, start: number): number {
  if (!/\$\$|\\\[/.test(line)) return -1;
  const [, mark, tex = ''] = formulaAtStart.exec(line) ?? [];
  if (mark) {
    const closing = text.indexOf(mark === '$$' ? mark : '\\]', start + line.length - tex.length);
    if (closing >= 0) return lineEnd(text, closing);
    // Alone in its line it can be nothing else, and its end is still to come.
    return tex.trim() ? -1 : text.length;
  }
  const [, last] = formulaAtEnd.exec(line) ?? [];
  // An even number of dollars opens as many formulas as it closes.
  if (!last || (last === '$$' && line.split('$$').length % 2 > 0)) return -1;
  const closing = text.indexOf(last === '$$' ? last : '\\]', start + line.length);
  return closing < 0 ? -1 : lineEnd(text, closing);
}

/**
 * Cuts Markdown where one top-level block surely ends, so that each piece can be read on its own
 * and a growing text changes only its last piece. In doubt two blocks stay together.
 */
export function splitStreamingBlocks(text: string): string[] {
  const blocks: string[] = [];
  let start = 0;
  let isAfterBlank = false;
  let isNote = false;
  /** From which indentation on a line belongs to the block's list item or note; 0 without one. */
  let itemIndent = 0;

  const cutAt = (position: number) => {
    const block = text.slice(start, position).trimEnd();
    if (block) blocks.push(block);
    start = position;
    itemIndent = 0;
    isNote = false;
  };
  const belongsToBlock = (line: string) => {
    if (!itemIndent) return indentedCode.test(line);
    return /^[ \t]/.test(line) || (!isNote && listMarker.test(line));
  };

  for (let from = 0; from < text.length; ) {
    let end = lineEnd(text, from);
    const line = text.slice(from, end);
    const [, indent = '', fence] = fenceOpening.exec(line) ?? [];
    if (!line.trim()) {
      isAfterBlank = true;
    } else if (fence && (!itemIndent || indent.length < itemIndent)) {
      cutAt(from);
      const closing = closingFence(fence);
      closing.lastIndex = end;
      end = closing.test(text) ? closing.lastIndex : text.length;
      cutAt(end);
      start = end + 1;
    } else {
      const startsNote = noteDefinition.test(line);
      if (startsNote || (isAfterBlank && !belongsToBlock(line))) cutAt(from);
      if (startsNote) isNote = true;
      if (!itemIndent) itemIndent = isNote ? 4 : (listMarker.exec(line)?.[0].length ?? 0);
      isAfterBlank = false;
      end = Math.max(end, endOfFormula(text, line, from));
    }
    from = end + 1;
  }
  cutAt(text.length);
  return blocks;
}
