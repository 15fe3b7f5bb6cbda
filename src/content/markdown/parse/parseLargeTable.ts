import type { AlignType, PhrasingContent, Root, TableRow } from 'mdast';

const separatorRow = /^\s*\|?\s*:?-+:?\s*(?:\|\s*:?-+:?\s*)*\|?\s*$/;
const minLines = 100;
const maxLines = 20_000;
/**
 * Text without Markdown syntax and without the private-use characters of link and formula
 * markers.
 */
const plainText = /^[^*_`[\]<>\\&!~@:/|\ue055-\ue05a]*$/;

const splitCells = (line: string): string[] =>
  line
    .trim()
    .replace(/^\||(?<!\\)\|$/g, '')
    .split(/(?<!\\)\|/)
    .map((cell) => cell.trim().replaceAll('\\|', '|'));

const parseAlign = (cell: string): AlignType => {
  if (cell.endsWith(':')) return cell.startsWith(':') ? 'center' : 'right';
  return cell.startsWith(':') ? 'left' : null;
};

/**
 * Parses a table with many rows line by line, because the Markdown parser compares each row with
 * all rows before it. Only cells with Markdown syntax are passed to `parseCell`. Returns null for
 * any other block.
 */
export function parseLargeTable(
  block: string,
  parseCell: (text: string) => PhrasingContent[] | null,
): Root | null {
  const lines = block.split('\n', maxLines + 1);
  const [head = '', separator = ''] = lines;
  if (lines.length < minLines || lines.length > maxLines) return null;
  if (!head.includes('|') || !separator.includes('-') || !separatorRow.test(separator)) return null;
  const align = splitCells(separator).map(parseAlign);
  if (splitCells(head).length !== align.length) return null;

  const parseRow = (line: string): TableRow => {
    const cells = splitCells(line);
    return {
      type: 'tableRow',
      children: align.map((_, at) => {
        const value = cells[at] ?? '';
        const children = plainText.test(value) ? null : parseCell(value);
        return { type: 'tableCell', children: children ?? [{ type: 'text', value }] };
      }),
    };
  };
  const rows = [head, ...lines.slice(2)].map(parseRow);
  return { type: 'root', children: [{ type: 'table', align, children: rows }] };
}
