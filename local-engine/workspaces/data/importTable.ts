import { readFileSync, writeFileSync } from 'node:fs';
import { parseMarkdownTable, parseTableFile, type TableData } from './parseTable';
import type { Column } from './runTablesJob';

/** Chooses a type for each column that fits all of its values. */
const inferColumnTypes = ({ columns, rows }: TableData): Column[] =>
  columns.map((name, index) => {
    const values = rows.map((row) => row[index]).filter((value) => value !== null);
    if (values.some((value) => typeof value !== 'number')) return { name, type: 'TEXT' };
    return { name, type: values.every(Number.isInteger) ? 'INTEGER' : 'REAL' };
  });

/** The path of a file, or a text with a Markdown table. */
export type TableSource = { from: string } | { markdown: string };

export interface ImportedTable {
  columns: Column[];
  count: number;
}

/**
 * Parses a table and writes its rows as JSON into a file, for a job on tables. Returns null if the
 * source holds no table.
 */
export function importTable(request: string): string | null {
  const { to, ...source }: TableSource & { to: string } = JSON.parse(request);
  const figures =
    'markdown' in source
      ? parseMarkdownTable(source.markdown)
      : parseTableFile(readFileSync(source.from, 'utf8'));
  if (!figures) return null;
  writeFileSync(to, JSON.stringify(figures.rows), { mode: 0o600 });
  const imported: ImportedTable = {
    columns: inferColumnTypes(figures),
    count: figures.rows.length,
  };
  return JSON.stringify(imported);
}
