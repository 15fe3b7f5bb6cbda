import type { AlignType, PhrasingContent, Root, TableRow } from 'mdast';

const ruleLine = /^\s*\|?\s*:?-+:?\s*(?:\|\s*:?-+:?\s*)*\|?\s*$/;
const fewestLines = 100;
const mostLines = 20_000;
/** Without marks, and without the private characters that stand for links and formulas. */
const plainWords = /^[^*_`[\]<>\\&!~@:/|\ue055-\ue05a]*$/;

const cellsOf = (line: string): string[] =>
  line
    .trim()
    .replace(/^\||(?<!\\)\|$/g, '')
    .split(/(?<!\\)\|/)
    .map((cell) => cell.trim().replaceAll('\\|', '|'));

const alignOf = (cell: string): AlignType => {
  if (cell.endsWith(':')) return cell.startsWith(':') ? 'center' : 'right';
  return cell.startsWith(':') ? 'left' : null;
};

/**
 * Reads a table of many rows, line by line: the parser compares each row with those before it. Only
 * cells with marks in them need `readCell`. Null for anything else.
 */
export function readLargeTable(
  block: string,
  readCell: (text: string) => PhrasingContent[] | null,
): Root | null {
  const lines = block.split('\n', mostLines + 1);
  const [head = '', rule = ''] = lines;
  if (lines.length < fewestLines || lines.length > mostLines) return null;
  if (!head.includes('|') || !rule.includes('-') || !ruleLine.test(rule)) return null;
  const align = cellsOf(rule).map(alignOf);
  if (cellsOf(head).length !== align.length) return null;

  const readRow = (line: string): TableRow => {
    const cells = cellsOf(line);
    return {
      type: 'tableRow',
      children: align.map((_, at) => {
        const value = cells[at] ?? '';
        const children = plainWords.test(value) ? null : readCell(value);
        return { type: 'tableCell', children: children ?? [{ type: 'text', value }] };
      }),
    };
  };
  const rows = [head, ...lines.slice(2)].map(readRow);
  return { type: 'root', children: [{ type: 'table', align, children: rows }] };
}
