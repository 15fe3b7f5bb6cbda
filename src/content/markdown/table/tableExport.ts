import type { MarkdownTable } from '../../canvas/artifacts';
import { escapeHtml } from '../copy/escapeHtml';

const linesOf = ({ head, rows }: MarkdownTable) => [head, ...rows];

export const tableExportTsv = (table: MarkdownTable): string =>
  linesOf(table)
    .map((cells) => cells.map((cell) => cell.replace(/\t|\r?\n/g, ' ')).join('\t'))
    .join('\n');

function csvCell(cell: string): string {
  // A spreadsheet would run such a cell as a formula.
  const isFormula = /^[=+\-@]/.test(cell);
  if (!isFormula && !/[",;\r\n]/.test(cell)) return cell;
  return `"${isFormula ? "'" : ''}${cell.replaceAll('"', '""')}"`;
}

export const tableExportCsv = (table: MarkdownTable): string =>
  linesOf(table)
    .map((cells) => cells.map(csvCell).join(','))
    .join('\r\n');

export function tableExportHtml({ head, rows }: MarkdownTable): string {
  const row = (cells: string[], tag: 'th' | 'td') => {
    const content = cells.map((cell) => escapeHtml(cell).replaceAll('\n', '<br>'));
    return `<tr>${content.map((cell) => `<${tag}>${cell}</${tag}>`).join('')}</tr>`;
  };
  const thead = head.length ? `<thead>${row(head, 'th')}</thead>` : '';
  return `<table>${thead}<tbody>${rows.map((cells) => row(cells, 'td')).join('')}</tbody></table>`;
}

export function csvExportFileName(time = new Date()): string {
  const two = (value: number) => String(value).padStart(2, '0');
  const day = `${time.getFullYear()}${two(time.getMonth() + 1)}${two(time.getDate())}`;
  return `tolva-table-${day}-${two(time.getHours())}${two(time.getMinutes())}.csv`;
}
