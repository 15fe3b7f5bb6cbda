import { readFileSync, writeFileSync } from 'node:fs';
import { parseTableFile, type TableData } from './parseTable';
import type { Column } from './runTablesJob';

/** Chooses a type for each column that fits all of its values. */
export const inferColumnTypes = ({ columns, rows }: TableData): Column[] =>
  columns.map((name, index) => {
    const values = rows.map((row) => row[index]).filter((value) => value !== null);
    if (values.some((value) => typeof value !== 'number')) return { name, type: 'TEXT' };
    return { name, type: values.every(Number.isInteger) ? 'INTEGER' : 'REAL' };
  });

export interface ImportedTable {
  columns: Column[];
  count: number;
}

/**
 * Parses a file and writes its rows as JSON into another file, for a job on tables. Returns null
 * if the file holds no table.
 */
export function importTable(request: string): string | null {
  const { from, to } = JSON.parse(request);
  const figures = parseTableFile(readFileSync(from, 'utf8'));
  if (!figures) return null;
  writeFileSync(to, JSON.stringify(figures.rows), { mode: 0o600 });
  const imported: ImportedTable = {
    columns: inferColumnTypes(figures),
    count: figures.rows.length,
  };
  return JSON.stringify(imported);
}
