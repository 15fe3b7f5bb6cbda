import { replaceLinksWithLabels } from '../markdown/text/linkLabels';

export interface MarkdownTable {
  head: string[];
  rows: string[][];
}

const separatorCell = ' *:?-{2,}:? *';
const separatorRow = new RegExp(`^\\s*\\|?${separatorCell}(?:\\|${separatorCell})*\\|?\\s*$`);

const parseCells = (line: string): string[] =>
  line
    .trim()
    .replace(/^\|/, '')
    .replace(/\|$/, '')
    .split(/(?<!\\)\|/)
    .map((cell) => cell.trim().replaceAll('\\|', '|'));

/**
 * Finds the Markdown tables of a message, with their source text. Tables in code blocks are
 * ignored.
 */
export function parseMarkdownTables(text: string): { raw: string; table: MarkdownTable }[] {
  if (!text.includes('|')) return [];
  const lines = text.split('\n');
  const linesWithoutCode = text
    .replace(/```[\s\S]*?```/g, (code) => code.replace(/[^\n]/g, ' '))
    .split('\n');
  const tables: { raw: string; table: MarkdownTable }[] = [];
  for (let at = 0; at < linesWithoutCode.length - 1; at++) {
    const head = linesWithoutCode[at] ?? '';
    if (!head.includes('|') || !separatorRow.test(linesWithoutCode[at + 1] ?? '')) continue;
    let end = at + 2;
    while (linesWithoutCode[end]?.includes('|')) end++;
    const rows = linesWithoutCode.slice(at + 2, end).map(parseCells);
    tables.push({ raw: lines.slice(at, end).join('\n'), table: { head: parseCells(head), rows } });
    at = end - 1;
  }
  return tables;
}

/** Whether a table is large enough to be opened in the canvas. */
export const isBigTable = ({ head, rows }: MarkdownTable): boolean =>
  rows.length >= 4 || head.length >= 4;

const escapeCell = (cell: string) =>
  cell
    .replace(/\s*\n\s*/g, ' ')
    .replaceAll('|', '\\|')
    .trim();

const formatRow = (cells: string[]) => `| ${cells.join(' | ')} |`;

/**
 * Formats a table as Markdown. Equal tables give the same text, whatever their alignment and
 * spacing.
 */
export const tableToMarkdown = ({ head, rows }: MarkdownTable): string =>
  [
    formatRow(head.map(escapeCell)),
    formatRow(head.map(() => '---')),
    ...rows.map((row) => formatRow(row.map(escapeCell))),
  ].join('\n');

const escapeText = (text: string) =>
  text
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('"', '&quot;');

export function tableToHtml({ head, rows }: MarkdownTable): string {
  const row = (cells: string[], tag: 'th' | 'td') =>
    `<tr>${cells.map((cell) => `<${tag}>${escapeText(cell)}</${tag}>`).join('')}</tr>`;
  const body = rows.map((cells) => row(cells, 'td')).join('');
  return `<table><thead>${row(head, 'th')}</thead><tbody>${body}</tbody></table>`;
}

/** Returns the first table as HTML, or an empty text if there is none. */
export function firstTableHtml(code: string): string {
  const [found] = parseMarkdownTables(code);
  return found ? tableToHtml(found.table) : '';
}

const normalizeCell = (cell: string) =>
  replaceLinksWithLabels(cell)
    .replace(/[*_`~]/g, '')
    .replace(/<br\s*\/?>/gi, ' ')
    .replace(/\s+/g, ' ')
    .trim()
    .toLowerCase();

/** A key for comparing tables. It ignores links and emphasis, which a rendered table has lost. */
export function tableKey(code: string): string {
  const table = parseMarkdownTables(code)[0]?.table;
  if (!table) return '';
  return [table.head, ...table.rows].map((row) => row.map(normalizeCell).join('|')).join('\n');
}
