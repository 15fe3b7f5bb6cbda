import { readFileSync, writeFileSync } from 'node:fs';
import { type Figures, readFile } from './readFigures';
import type { Column } from './runJob';

/** The columns of a table with the types that hold all their values. */
export const typedColumns = ({ columns, rows }: Figures): Column[] =>
  columns.map((name, index) => {
    const values = rows.map((row) => row[index]).filter((value) => value !== null);
    if (values.some((value) => typeof value !== 'number')) return { name, type: 'TEXT' };
    return { name, type: values.every(Number.isInteger) ? 'INTEGER' : 'REAL' };
  });

export interface LaidOut {
  columns: Column[];
  count: number;
}

/** Reads a file of figures and lays its rows into another one, as a job on tables takes them. Null when
 * it holds no table. */
export function layOutTable(request: string): string | null {
  const { from, to } = JSON.parse(request);
  const figures = readFile(readFileSync(from, 'utf8'));
  if (!figures) return null;
  writeFileSync(to, JSON.stringify(figures.rows), { mode: 0o600 });
  const laidOut: LaidOut = { columns: typedColumns(figures), count: figures.rows.length };
  return JSON.stringify(laidOut);
}
