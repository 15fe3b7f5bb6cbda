import type { BotDataPage } from '../../engine/endpoints/botData';

const isNullish = (value: unknown) => value === null || value === undefined;

export function formatCell(value: unknown): string {
  if (isNullish(value)) return '';
  return typeof value === 'object' ? JSON.stringify(value) : String(value);
}

/** Whether a spreadsheet would run the text as a formula. Numbers are safe. */
const isFormula = (value: unknown) =>
  typeof value === 'string' && /^(\s*[=+\-@]|[\t\r])/.test(value);

function toCsvCell(value: unknown): string {
  const text = (isFormula(value) ? "'" : '') + formatCell(value);
  return /[",\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;
}

export function tableToCsv({ columns, rows }: Pick<BotDataPage, 'columns' | 'rows'>): string {
  const lines = [
    columns.map(({ name }) => name),
    ...rows.map((row) => columns.map((_, i) => row[i])),
  ];
  return lines.map((line) => `${line.map(toCsvCell).join(',')}\r\n`).join('');
}

export function tableToJson({ columns, rows }: Pick<BotDataPage, 'columns' | 'rows'>): string {
  const records = rows.map((row) =>
    Object.fromEntries(columns.map(({ name }, index) => [name, row[index] ?? null])),
  );
  return JSON.stringify(records, null, 2);
}

export function safeExportFileName(title: string, extension: string): string {
  const name = title.replace(/[^\p{L}\p{N}._-]+/gu, '_').replace(/^[._]+/, '');
  return `${name.slice(0, 80) || 'data'}.${extension}`;
}
