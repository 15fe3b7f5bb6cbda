import { linePrefix } from '../../formulasAndDiagrams/extractFormulas';
import { createClosingFencePattern, openingFence } from './fences';

const listMarker = /^ {0,3}(?:[-*+]|\d{1,9}[.)])(?: {1,4}(?! )|(?=[ \t]|$))/;
const footnoteDefinition = /^ {0,3}\[\^[^\]\s]+\]:/;
const indentedCode = /^(?: {4}| {0,3}\t)/;

const findLineEnd = (text: string, from: number) => {
  const end = text.indexOf('\n', from);
  return end < 0 ? text.length : end;
};

const formulaAtStart = new RegExp(`^${linePrefix}(\\$\\$|\\\\\\[)(.*)`);
const formulaAtEnd = /(?:^|[^$\\])(\$\$|\\\[)[ \t]*$/;

/**
 * Returns the end of the line in which a display formula closes, or -1 if no formula starts in
 * this line.
 */
function findFormulaEnd(text: string, line: string, start: number): number {
  if (!/\$\$|\\\[/.test(line)) return -1;
  const [, mark, tex = ''] = formulaAtStart.exec(line) ?? [];
  if (mark) {
    const closing = text.indexOf(mark === '$$' ? mark : '\\]', start + line.length - tex.length);
    if (closing >= 0) return findLineEnd(text, closing);
    // An opening marker alone in its line always starts a formula. Its end has not been streamed
    // yet.
    return tex.trim() ? -1 : text.length;
  }
  const [, last] = formulaAtEnd.exec(line) ?? [];
  // An even number of `$$` markers means that all formulas in the line are closed.
  if (!last || (last === '$$' && line.split('$$').length % 2 > 0)) return -1;
  const closing = text.indexOf(last === '$$' ? last : '\\]', start + line.length);
  return closing < 0 ? -1 : findLineEnd(text, closing);
}

/**
 * Splits Markdown into top-level blocks that can be parsed independently, so that streaming
 * changes only the last block. If a boundary is uncertain, the blocks stay together.
 */
export function splitStreamingBlocks(text: string): string[] {
  const blocks: string[] = [];
  let start = 0;
  let isAfterBlank = false;
  let isFootnote = false;
  /**
   * Lines with at least this indentation belong to the current list item or footnote. 0 if there
   * is none.
   */
  let itemIndent = 0;

  const cutAt = (position: number) => {
    const block = text.slice(start, position).trimEnd();
    if (block) blocks.push(block);
    start = position;
    itemIndent = 0;
    isFootnote = false;
  };
  const belongsToBlock = (line: string) => {
    if (!itemIndent) return indentedCode.test(line);
    return /^[ \t]/.test(line) || (!isFootnote && listMarker.test(line));
  };

  for (let from = 0; from < text.length; ) {
    let end = findLineEnd(text, from);
    const line = text.slice(from, end);
    const [, indent = '', fence] = openingFence.exec(line) ?? [];
    if (!line.trim()) {
      isAfterBlank = true;
    } else if (fence && (!itemIndent || indent.length < itemIndent)) {
      cutAt(from);
      const closing = createClosingFencePattern(fence);
      closing.lastIndex = end;
      end = closing.test(text) ? closing.lastIndex : text.length;
      cutAt(end);
      start = end + 1;
    } else {
      const startsFootnote = footnoteDefinition.test(line);
      if (startsFootnote || (isAfterBlank && !belongsToBlock(line))) cutAt(from);
      if (startsFootnote) isFootnote = true;
      if (!itemIndent) itemIndent = isFootnote ? 4 : (listMarker.exec(line)?.[0].length ?? 0);
      isAfterBlank = false;
      end = Math.max(end, findFormulaEnd(text, line, from));
    }
    from = end + 1;
  }
  cutAt(text.length);
  return blocks;
}
