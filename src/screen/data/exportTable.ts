/*
 * Turns table data into CSV or JSON text and derives a file name for it. Both formats walk the
 * column list, not the row, so a short row is filled up and surplus cells are dropped.
 */
import { toCsvCell } from '../../content/csvCells';
import type { BotDataPage } from '../../engine/endpoints/botData';

const isNullish = (value: unknown) => value === null || value === undefined;

export function formatCell(value: unknown): string {
  if (isNullish(value)) return '';
  return typeof value === 'object' ? JSON.stringify(value) : String(value);
}

/** Negative numbers stay numbers. As texts they would count as formulas. */
const formatCsvCell = (value: unknown): string =>
  typeof value === 'number' ? String(value) : toCsvCell(formatCell(value));

export function tableToCsv({ columns, rows }: Pick<BotDataPage, 'columns' | 'rows'>): string {
  const lines = [
    columns.map(({ name }) => name),
    ...rows.map((row) => columns.map((_, i) => row[i])),
  ];
  return lines.map((line) => `${line.map(formatCsvCell).join(',')}\r\n`).join('');
}

export function tableToJson({ columns, rows }: Pick<BotDataPage, 'columns' | 'rows'>): string {
  // A repeated column name keeps its last value: columns a, a with 1, 3 give a: 3. A missing cell
  // becomes null, since JSON.stringify would drop an undefined one.
  const records = rows.map((row) =>
    Object.fromEntries(columns.map(({ name }, index) => [name, row[index] ?? null])),
  );
  return JSON.stringify(records, null, 2);
}

export function safeExportFileName(title: string, extension: string): string {
  // Leading dots go last, after the replacement: "../.env" turns into ".._.env", then "env".
  const name = title.replace(/[^\p{L}\p{N}._-]+/gu, '_').replace(/^[._]+/, '');
  return `${name.slice(0, 80) || 'data'}.${extension}`;
}
