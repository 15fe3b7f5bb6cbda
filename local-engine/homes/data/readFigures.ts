import Papa from 'papaparse';
import type { Cell } from './runJob';

export interface Figures {
  columns: string[];
  rows: Cell[][];
}

type Read = (text: string) => number | null;

const readBy =
  (pattern: RegExp, clean: (text: string) => string): Read =>
  (text) => {
    const bare = text.replace(/[\s€$£₽%]/g, '');
    return pattern.test(bare) ? Number(clean(bare)) : null;
  };

/** 1,184.40 and 1 184,40: a column has only one of them. A number with leading zeros is a name. */
const ways: Read[] = [
  readBy(/^-?(0|[1-9]\d{0,14}|[1-9]\d{0,2}(,\d{3})+)(\.\d+)?$/, (text) => text.replaceAll(',', '')),
  readBy(/^-?(0|[1-9]\d{0,14})(,\d+)?$/, (text) => text.replace(',', '.')),
];

/** The texts of a column as the numbers that they are, when all of them are. */
function readColumn(texts: string[]): Cell[] {
  const full = texts.filter((text) => text !== '');
  const read = full.length > 0 && ways.find((way) => full.every((text) => way(text) !== null));
  return texts.map((text) => (text === '' ? null : read ? read(text) : text));
}

/** Each column gets a name of its own, whatever stands in the head. */
function nameColumns(head: string[]): string[] {
  const taken = new Set<string>();
  return head.map((text, index) => {
    const wanted = text.trim().slice(0, 100) || `column ${index + 1}`;
    let name = wanted;
    for (let next = 2; taken.has(name.toLowerCase()); next++) name = `${wanted} ${next}`;
    taken.add(name.toLowerCase());
    return name;
  });
}

/** A head and lines of texts as a table. */
export function readLines([head = [], ...lines]: string[][]): Figures {
  const width = Math.max(head.length, ...lines.map((line) => line.length).slice(0, 1000));
  const columns = nameColumns(Array.from({ length: width }, (_, index) => head[index] ?? ''));
  const read = columns.map((_, index) =>
    readColumn(lines.map((line) => (line[index] ?? '').trim())),
  );
  return { columns, rows: lines.map((_, row) => read.map((column) => column[row] ?? null)) };
}

const asCell = (value: unknown): Cell => {
  if (value === null || value === undefined) return null;
  if (typeof value === 'string' || typeof value === 'number') return value;
  return typeof value === 'boolean' ? Number(value) : JSON.stringify(value);
};

function readRecords(text: string): Figures | null {
  const records: unknown = JSON.parse(text);
  if (!Array.isArray(records) || records.some((one) => typeof one !== 'object' || !one))
    return null;
  const fields = [...new Set(records.flatMap((record) => Object.keys(record)))];
  return {
    columns: nameColumns(fields),
    rows: records.map((record) => fields.map((field) => asCell(record[field]))),
  };
}

/** What stands in a file: lines with commas, semicolons or tabs, or a list of JSON records. */
export function readFile(text: string): Figures | null {
  const bare = text.replace(/^\uFEFF/, '').trim();
  try {
    const figures = /^[[{]/.test(bare)
      ? readRecords(bare)
      : readLines(Papa.parse<string[]>(bare, { skipEmptyLines: 'greedy' }).data);
    return figures && figures.columns.length > 0 && figures.rows.length > 0 ? figures : null;
  } catch {
    return null;
  }
}

/** The last table written in Markdown. */
export function readMarkdownTable(text: string): Figures | null {
  const tables: string[][] = [[]];
  for (const line of text.split('\n')) {
    const row = line.trim();
    if (row.length > 1 && row.startsWith('|') && row.endsWith('|')) tables.at(-1)?.push(row);
    else if (tables.at(-1)?.length) tables.push([]);
  }
  // A head, the line below it, and at least one row.
  const table = tables.findLast((rows) => rows.length > 2);
  if (!table) return null;
  const [head = [], , ...rows] = table.map((row) =>
    row
      .slice(1, -1)
      .split(/(?<!\\)\|/)
      .map((cell) => cell.replace(/\*\*|\\(?=\|)/g, '').trim()),
  );
  return readLines([head, ...rows]);
}
