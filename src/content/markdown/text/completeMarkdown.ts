import { putFormulasBack, takeFormulas } from '../../rich/formulas';
import { cutOpenFormula } from '../../rich/openFormula';
import { completeInline } from './completeInline';
import { fenceOpening } from './fences';

/** A last line that may yet become a list item, a heading, an underline or a rule. */
const unfinishedMarker =
  /(?:^|\n)[ \t>]*(?:#{1,6}|[-+*=_~]{1,3}|\d{1,2}[.)]?|[-+*] \[[ xX]?\]?)?[ \t]*$/;
const unfinishedBreak = /<(?:b(?:r ?\/?)?)?$/i;
const lineMarker = /^[ \t>]*(?:(?:[-+*]|\d{1,9}[.)]|#{1,6})[ \t]+)*(?:\[[ xX]\] )?/;
const cellBorder = /(?<!\\)\|/g;

/** While a closing fence is being written, its first marks are no code. */
function completeFence(block: string, marker: string): string {
  const tail = new RegExp(`\\n {0,3}\\${marker[0]}{1,${marker.length - 1}}$`);
  return block.replace(tail, '');
}

/** Shows the head of a table as a table before the line below it has arrived. */
function completeTableHead(lines: string[]): string[] | null {
  const isRow = (line: string | undefined) => !!line && /^ {0,3}\|/.test(line);
  const last = lines.at(-1);
  const isRule = lines.length > 1 && isRow(lines.at(-2)) && /^[ |:-]*$/.test(last ?? '');
  const rows = isRule ? lines.slice(0, -1) : lines;
  const head = rows.at(-1);
  if (!head || !isRow(head) || isRow(rows.at(-2))) return null;
  const row = head.replace(/(?<!\\)\|?\s*$/, '|');
  const cells = [...row.matchAll(cellBorder)].length - 1;
  if (cells < 1) return rows.slice(0, -1);
  return [...rows.slice(0, -1), row, `|${'---|'.repeat(cells)}`];
}

/** Where the text begins whose marks may still be open: emphasis never leaves its paragraph. */
function startOfParagraph(block: string): number {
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

function completeWords(block: string): string {
  const written = block.replace(unfinishedMarker, '').replace(unfinishedBreak, '');
  const lines = written.split('\n');
  const start = startOfParagraph(written);
  const completed =
    completeTableHead(lines)?.join('\n') ??
    written.slice(0, start) + completeInline(written.slice(start));
  return completed.trimEnd();
}

/** Finishes what the last block of a growing text has begun, so that no bare marks flash up. */
export function completeMarkdown(block: string): string {
  const fence = fenceOpening.exec(block)?.[2];
  if (fence) return completeFence(block, fence);
  const { text, formulas } = takeFormulas(block);
  const { words, formula } = cutOpenFormula(text);
  return putFormulasBack(formula ? words + formula : completeWords(words), formulas);
}
