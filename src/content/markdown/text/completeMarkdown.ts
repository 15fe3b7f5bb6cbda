import { extractFormulas, restoreFormulas } from '../../formulasAndDiagrams/extractFormulas';
import { splitOpenFormula } from '../../formulasAndDiagrams/splitOpenFormula';
import { completeInline } from './completeInline';
import { openingFence } from './fences';

/** A last line that may become a list item, a heading, a heading underline or a horizontal rule. */
const incompleteMarker =
  /(?:^|\n)[ \t>]*(?:#{1,6}|[-+*=_~]{1,3}|\d{1,2}[.)]?|[-+*] \[[ xX]?\]?)?[ \t]*$/;
const incompleteBreak = /<(?:b(?:r ?\/?)?)?$/i;
const lineMarker = /^[ \t>]*(?:(?:[-+*]|\d{1,9}[.)]|#{1,6})[ \t]+)*(?:\[[ xX]\] )?/;
const cellBorder = /(?<!\\)\|/g;

/** Removes the first characters of an incomplete closing fence, which would be shown as code. */
function completeFence(block: string, marker: string): string {
  const tail = new RegExp(`\\n {0,3}\\${marker[0]}{1,${marker.length - 1}}$`);
  return block.replace(tail, '');
}

/**
 * Adds the separator row below a table header that has not arrived yet, so that the header is
 * already shown as a table.
 */
function completeTableHead(lines: string[]): string[] | null {
  const isRow = (line: string | undefined) => !!line && /^ {0,3}\|/.test(line);
  const last = lines.at(-1);
  const hasSeparator = lines.length > 1 && isRow(lines.at(-2)) && /^[ |:-]*$/.test(last ?? '');
  const rows = hasSeparator ? lines.slice(0, -1) : lines;
  const head = rows.at(-1);
  if (!head || !isRow(head) || isRow(rows.at(-2))) return null;
  const row = head.replace(/(?<!\\)\|?\s*$/, '|');
  const cells = [...row.matchAll(cellBorder)].length - 1;
  if (cells < 1) return rows.slice(0, -1);
  return [...rows.slice(0, -1), row, `|${'---|'.repeat(cells)}`];
}

/** Returns the start of the last paragraph. Formatting never extends beyond a paragraph. */
function findParagraphStart(block: string): number {
  let start = block.length;
  while (start > 0) {
    const lineStart = block.lastIndexOf('\n', start - 1) + 1;
    const line = block.slice(lineStart, start);
    if (!line.trim()) return start;
    const marker = lineMarker.exec(line)?.[0] ?? '';
    if (line.trimStart().startsWith('|')) {
      return lineStart + line.replace(/(?<!\\)\|\s*$/, '').lastIndexOf('|') + 1;
    }
    if (marker.trim()) return lineStart + marker.length;
    if (lineStart === 0) return 0;
    start = lineStart - 1;
  }
  return start;
}

function completeText(block: string): string {
  const trimmed = block.replace(incompleteMarker, '').replace(incompleteBreak, '');
  const lines = trimmed.split('\n');
  const start = findParagraphStart(trimmed);
  const completed =
    completeTableHead(lines)?.join('\n') ??
    trimmed.slice(0, start) + completeInline(trimmed.slice(start));
  return completed.trimEnd();
}

/**
 * Completes the syntax at the end of a streamed text, so that no raw Markdown appears for a
 * moment.
 */
export function completeMarkdown(block: string): string {
  const fence = openingFence.exec(block)?.[2];
  if (fence) return completeFence(block, fence);
  const { text, formulas } = extractFormulas(block);
  const { words, formula } = splitOpenFormula(text);
  return restoreFormulas(formula ? words + formula : completeText(words), formulas);
}
