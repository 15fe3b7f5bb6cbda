import Papa from 'papaparse';
import type { Cell } from './runTablesJob';

export interface TableData {
  columns: string[];
  rows: Cell[][];
}

type NumberParser = (text: string) => number | null;

const createNumberParser =
  (pattern: RegExp, clean: (text: string) => string): NumberParser =>
  (text) => {
    const bare = text.replace(/[\s€$£₽%]/g, '');
    return pattern.test(bare) ? Number(clean(bare)) : null;
  };

/**
 * Number formats such as 1,184.40 and 1 184,40: a column uses only one of them. A number with
 * leading zeros is an identifier and stays text.
 */
const numberParsers: NumberParser[] = [
  createNumberParser(/^-?(0|[1-9]\d{0,14}|[1-9]\d{0,2}(,\d{3})+)(\.\d+)?$/, (text) =>
    text.replaceAll(',', ''),
  ),
  createNumberParser(/^-?(0|[1-9]\d{0,14})(,\d+)?$/, (text) => text.replace(',', '.')),
];

/** Converts a column to numbers if all of its texts are numbers. */
function parseColumn(texts: string[]): Cell[] {
  const nonEmpty = texts.filter((text) => text !== '');
  const parser =
    nonEmpty.length > 0 &&
    numberParsers.find((parse) => nonEmpty.every((text) => parse(text) !== null));
  return texts.map((text) => (text === '' ? null : parser ? parser(text) : text));
}

/** Gives each column a unique name, whatever the header contains. */
function nameColumns(header: string[]): string[] {
  const taken = new Set<string>();
  /** The last number that was added to each header, so that equal ones need no new search. */
  const numbers = new Map<string, number>();
  return header.map((text, index) => {
    const wanted = text.trim().slice(0, 100) || `column ${index + 1}`;
    const key = wanted.toLowerCase();
    let [name, number] = [wanted, numbers.get(key) ?? 1];
    while (taken.has(name.toLowerCase())) name = `${wanted} ${++number}`;
    numbers.set(key, number);
    taken.add(name.toLowerCase());
    return name;
  });
}

export function parseRows([header = [], ...lines]: string[][]): TableData {
  const width = Math.max(header.length, ...lines.map((line) => line.length).slice(0, 1000));
  const columns = nameColumns(Array.from({ length: width }, (_, index) => header[index] ?? ''));
  const read = columns.map((_, index) =>
    parseColumn(lines.map((line) => (line[index] ?? '').trim())),
  );
  return { columns, rows: lines.map((_, row) => read.map((column) => column[row] ?? null)) };
}

const toCell = (value: unknown): Cell => {
  if (value === null || value === undefined) return null;
  if (typeof value === 'string' || typeof value === 'number') return value;
  return typeof value === 'boolean' ? Number(value) : JSON.stringify(value);
};

function parseJsonRecords(text: string): TableData | null {
  const records: unknown = JSON.parse(text);
  if (!Array.isArray(records) || records.some((one) => typeof one !== 'object' || !one))
    return null;
  const fields = [...new Set(records.flatMap((record) => Object.keys(record)))];
  return {
    columns: nameColumns(fields),
    rows: records.map((record) => fields.map((field) => toCell(record[field]))),
  };
}

/** Parses lines with commas, semicolons or tabs, or a JSON array of objects. */
export function parseTableFile(text: string): TableData | null {
  const bare = text.replace(/^\uFEFF/, '').trim();
  try {
    const figures = /^[[{]/.test(bare)
      ? parseJsonRecords(bare)
      : parseRows(Papa.parse<string[]>(bare, { skipEmptyLines: 'greedy' }).data);
    return figures && figures.columns.length > 0 && figures.rows.length > 0 ? figures : null;
  } catch {
    return null;
  }
}

/** Returns the lines of the last Markdown table of a text. */
function findMarkdownTable(text: string): string[] | undefined {
  const tables: string[][] = [[]];
  for (const line of text.split('\n')) {
    const row = line.trim();
    if (row.length > 1 && row.startsWith('|') && row.endsWith('|')) tables.at(-1)?.push(row);
    else if (tables.at(-1)?.length) tables.push([]);
  }
  // A header, the line below it, and at least one row.
  return tables.findLast((rows) => rows.length > 2);
}

export const hasMarkdownTable = (text: string): boolean => findMarkdownTable(text) !== undefined;

/** Returns the last Markdown table of a text. */
export function parseMarkdownTable(text: string): TableData | null {
  const table = findMarkdownTable(text);
  if (!table) return null;
  const [header = [], , ...rows] = table.map((row) =>
    row
      .slice(1, -1)
      .split(/(?<!\\)\|/)
      .map((cell) => cell.replace(/\*\*|\\(?=\|)/g, '').trim()),
  );
  return parseRows([header, ...rows]);
}
