/*
 * Turns a table into TSV, CSV or HTML text and builds a dated name for the CSV file. TSV and CSV
 * treat the head as the first row, while HTML sets it apart. Each format escapes cells in its own
 * way.
 */
import type { MarkdownTable } from '../../canvas/artifacts';
import { escapeFormula } from '../../csvCells';
import { escapeHtml } from '../copy/escapeHtml';

const getAllRows = ({ head, rows }: MarkdownTable) => [head, ...rows];

/**
 * Cells are not quoted here, so a tab or line break inside one would split it; each becomes a
 * space.
 */
export const tableExportTsv = (table: MarkdownTable): string =>
  getAllRows(table)
    .map((cells) => cells.map((cell) => cell.replace(/\t|\r?\n/g, ' ')).join('\t'))
    .join('\n');

function formatCsvCell(cell: string): string {
  const text = escapeFormula(cell);
  // A cell that `escapeFormula` changed is quoted even without special characters: `=1+1` becomes
  // `"'=1+1"`.
  const isPlain = text === cell && !/[",;\r\n]/.test(cell);
  return isPlain ? cell : `"${text.replaceAll('"', '""')}"`;
}

export const tableExportCsv = (table: MarkdownTable): string =>
  getAllRows(table)
    .map((cells) => cells.map(formatCsvCell).join(','))
    .join('\r\n');

export function tableExportHtml({ head, rows }: MarkdownTable): string {
  const row = (cells: string[], tag: 'th' | 'td') => {
    // Escaping comes first, or the `<br>` would be escaped too.
    const content = cells.map((cell) => escapeHtml(cell).replaceAll('\n', '<br>'));
    return `<tr>${content.map((cell) => `<${tag}>${cell}</${tag}>`).join('')}</tr>`;
  };
  const thead = head.length ? `<thead>${row(head, 'th')}</thead>` : '';
  return `<table>${thead}<tbody>${rows.map((cells) => row(cells, 'td')).join('')}</tbody></table>`;
}

export function csvExportFileName(time = new Date()): string {
  const padNumber = (value: number) => String(value).padStart(2, '0');
  const day = `${time.getFullYear()}${padNumber(time.getMonth() + 1)}${padNumber(time.getDate())}`;
  return `tolva-table-${day}-${padNumber(time.getHours())}${padNumber(time.getMinutes())}.csv`;
}
