import { linksToLabels } from '../markdown/text/linkLabels';

export interface MarkdownTable {
  head: string[];
  rows: string[][];
}

const ruleCell = ' *:?-{2,}:? *';
const rule = new RegExp(`^\\s*\\|?${ruleCell}(?:\\|${ruleCell})*\\|?\\s*$`);

const cellsOf = (line: string): string[] =>
  line
    .trim()
    .replace(/^\|/, '')
    .replace(/\|$/, '')
    .split(/(?<!\\)\|/)
    .map((cell) => cell.trim().replaceAll('\\|', '|'));

/** The tables of a message with the lines they stood in; tables inside code are none. */
export function parseMarkdownTables(text: string): { raw: string; table: MarkdownTable }[] {
  if (!text.includes('|')) return [];
  const lines = text.split('\n');
  const readable = text
    .replace(/```[\s\S]*?```/g, (code) => code.replace(/[^\n]/g, ' '))
    .split('\n');
  const tables: { raw: string; table: MarkdownTable }[] = [];
  for (let at = 0; at < readable.length - 1; at++) {
    const head = readable[at] ?? '';
    if (!head.includes('|') || !rule.test(readable[at + 1] ?? '')) continue;
    let end = at + 2;
    while (readable[end]?.includes('|')) end++;
    const rows = readable.slice(at + 2, end).map(cellsOf);
    tables.push({ raw: lines.slice(at, end).join('\n'), table: { head: cellsOf(head), rows } });
    at = end - 1;
  }
  return tables;
}

/** Whether a table is worth a place of its own beside the chat. */
export const isBigTable = ({ head, rows }: MarkdownTable): boolean =>
  rows.length >= 4 || head.length >= 4;

const writeCell = (cell: string) =>
  cell
    .replace(/\s*\n\s*/g, ' ')
    .replaceAll('|', '\\|')
    .trim();

const writeRow = (cells: string[]) => `| ${cells.join(' | ')} |`;

/** One writing for equal tables, however the bot aligned them. */
export const tableToMarkdown = ({ head, rows }: MarkdownTable): string =>
  [
    writeRow(head.map(writeCell)),
    writeRow(head.map(() => '---')),
    ...rows.map((row) => writeRow(row.map(writeCell))),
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

/** The first table of a text, or nothing. */
export function firstTableHtml(code: string): string {
  const [found] = parseMarkdownTables(code);
  return found ? tableToHtml(found.table) : '';
}

const plainCell = (cell: string) =>
  linksToLabels(cell)
    .replace(/[*_`~]/g, '')
    .replace(/<br\s*\/?>/gi, ' ')
    .replace(/\s+/g, ' ')
    .trim()
    .toLowerCase();

/** Equal for a table and its rendered twin, whose cells have lost links and emphasis. */
export function tableKey(code: string): string {
  const table = parseMarkdownTables(code)[0]?.table;
  if (!table) return '';
  return [table.head, ...table.rows].map((row) => row.map(plainCell).join('|')).join('\n');
}
