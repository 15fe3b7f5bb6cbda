import { createReadStream } from 'node:fs';
import { findFreeName } from '../../base/fileNames';
import { ApiError, notFound } from '../../base/http/apiError';
import { newId } from '../../base/ids';
import { readInSubprocess } from '../../base/readInSubprocess';
import { removeWhenFree } from '../../base/removeWhenFree';
import type { Workspace } from '../../context';
import {
  addFile,
  findFileByPath,
  listUnsentFiles,
  removeFile,
  type StoredFile,
} from '../files/files';
import {
  type DataTarget,
  listUndoCopies,
  quoteIdentifier,
  RESULT_PREFIX,
  tablesPath,
  withTables,
} from './botTables';
import { checkSql, InvalidSqlError, isReadOnly, removesData } from './checkSql';
import type { ImportedTable, TableSource } from './importTable';
import { type Column, JobFailure, type QueryResult, type Step } from './runTablesJob';

/** Reading a file with millions of cells takes long. */
const READ_TIMEOUT = 120_000;

/** Turns the failure of a table job into an error response with its message. */
async function withJobErrors<Result>(work: Promise<Result>): Promise<Result> {
  try {
    return await work;
  } catch (error) {
    if (error instanceof JobFailure) throw new ApiError(422, 'data_failed', error.message);
    throw error;
  }
}

export const describeData = (w: Workspace, botId: string) =>
  withJobErrors(withTables(w, botId, (tables) => tables.describe()));

export const readDataPage = (
  w: Workspace,
  botId: string,
  target: DataTarget,
  { offset, limit }: { offset: number; limit: number },
) =>
  withJobErrors(
    withTables(w, botId, async (tables) => {
      const { rowCount, results } = await tables.runOnTable(target, (table) => [
        {
          do: 'run',
          sql: `SELECT * FROM ${quoteIdentifier(table)} LIMIT ? OFFSET ?`,
          values: [limit, offset],
        },
      ]);
      const { columns, rows } = results[0] as QueryResult;
      return { columns, rows, rowCount, offset };
    }),
  );

const fileNameOf = (title: string) =>
  `${
    title
      .replace(/[^\p{L}\p{N}._-]+/gu, '_')
      .replace(/^[._]+/, '')
      .slice(0, 80) || 'data'
  }.parquet`;

/**
 * Writes a whole table as a file into the bot's folder. It replaces an earlier export of the same
 * table, and no other file.
 */
export const exportData = (w: Workspace, botId: string, target: DataTarget) =>
  withJobErrors(
    withTables(w, botId, async (tables) => {
      const path = `${w.files.pathOf(newId())}.part`;
      try {
        const { table, title, rowCount } = await tables.runOnTable(
          target,
          (table) => [{ do: 'writeParquet', table, path }],
          50_000,
        );
        // A result that is saved again gets another table, but keeps its title.
        const exportedTable = table.startsWith(RESULT_PREFIX) ? RESULT_PREFIX + title : table;
        const isExport = (file: StoredFile) => file.exportedTable === exportedTable;
        const others = listUnsentFiles(w, botId).filter((file) => !isExport(file));
        const file = await addFile(w, {
          name: findFreeName(fileNameOf(title), new Set(others.map(({ name }) => name))),
          mime: 'application/vnd.apache.parquet',
          content: createReadStream(path),
          botId,
          exportedTable,
        });
        for (const old of listUnsentFiles(w, botId)) {
          if (isExport(old) && old.id !== file.id) await removeFile(w, old);
        }
        return { file, rowCount };
      } finally {
        await removeWhenFree(path);
      }
    }),
  );

/**
 * Runs one SQL statement of the bot. If the statement removes data, the user can undo it for the
 * turn `turnId`.
 */
export function runSql(w: Workspace, botId: string, sql: string, limit: number, turnId?: string) {
  checkSql(sql);
  const steps: Step[] = [{ do: 'run', sql, limit }];
  return withTables(w, botId, async (tables) => {
    const [result] = await (isReadOnly(sql)
      ? tables.read(steps)
      : tables.change(steps, ([result]) => (removesData(sql, result) ? turnId : undefined)));
    return result as QueryResult | { changes: number };
  });
}

interface NewTable {
  name: string;
  columns: Column[];
  /** The path of a JSON file that contains the rows. */
  rows: string;
}

function createTable(
  w: Workspace,
  botId: string,
  { name, columns, rows }: NewTable,
  isReplacing: boolean,
  turnId?: string,
): Promise<unknown> {
  if (!name.trim() || /^(tolva|sqlite)_/i.test(name)) {
    throw new InvalidSqlError('The table needs another name.');
  }
  const table = quoteIdentifier(name);
  const placeholders = columns.map(() => '?').join(', ');
  const fields = columns
    .map((column) => `${quoteIdentifier(column.name)} ${column.type}`)
    .join(', ');
  return withTables(w, botId, (tables) =>
    tables.change(
      [
        ...(isReplacing ? [{ do: 'run' as const, sql: `DROP TABLE IF EXISTS ${table}` }] : []),
        { do: 'run', sql: `CREATE TABLE ${table} (${fields})` },
        { do: 'run', sql: `INSERT INTO ${table} VALUES (${placeholders})`, many: rows },
      ],
      () => (isReplacing ? turnId : undefined),
    ),
  );
}

/**
 * Imports a table of any length. If one of this name exists, it fails unless `isReplacing` is set.
 * Returns the number of rows, or null if the source holds no table.
 */
async function importAsTable(
  w: Workspace,
  botId: string,
  name: string,
  source: TableSource,
  isReplacing: boolean,
  turnId?: string,
): Promise<number | null> {
  const rows = `${w.files.pathOf(newId())}.part`;
  try {
    const content = JSON.stringify({ ...source, to: rows });
    const { accountId } = w;
    const reading = { as: 'table', accountId, content, within: READ_TIMEOUT } as const;
    const found = await readInSubprocess(w.settings.readerPath, reading);
    if (!found) return null;
    const { columns, count }: ImportedTable = JSON.parse(found);
    await createTable(w, botId, { name, columns, rows }, isReplacing, turnId);
    return count;
  } finally {
    await removeWhenFree(rows);
  }
}

export const saveFileAsTable = (
  w: Workspace,
  botId: string,
  { file, name }: { file: StoredFile; name: string },
  isReplacing: boolean,
  turnId?: string,
): Promise<number | null> =>
  importAsTable(w, botId, name, { from: w.files.pathOf(file.id) }, isReplacing, turnId);

/** Saves the last Markdown table of a text. */
export const saveMarkdownAsTable = (
  w: Workspace,
  botId: string,
  { markdown, name }: { markdown: string; name: string },
): Promise<number | null> => importAsTable(w, botId, name, { markdown }, false);

/** Saves the current result of a query. It replaces an earlier result of the same title. */
export function saveResult(w: Workspace, botId: string, title: string, sql: string) {
  checkSql(sql);
  if (!/^\s*(select|values|with)\b/i.test(sql)) throw new InvalidSqlError('Give a query to save.');
  return withTables(w, botId, async (tables) => {
    const { cards } = await tables.describe();
    const numbers = cards.map(({ id }) => Number(id.slice(2)));
    const id = Math.max(0, ...numbers) + 1;
    const query = sql.trim().replace(/;\s*$/, '');
    const old = cards.filter((card) => card.title === title).map((card) => card.id.slice(2));
    const [, counted] = await tables.change([
      { do: 'run', sql: `CREATE TABLE ${RESULT_PREFIX}${id} AS ${query}` },
      { do: 'run', sql: `SELECT COUNT(*) FROM ${RESULT_PREFIX}${id}` },
      {
        do: 'run',
        sql: 'CREATE TABLE IF NOT EXISTS tolva_cards (id INTEGER PRIMARY KEY, title, sql, updatedAt)',
      },
      ...old.flatMap((number): Step[] => [
        { do: 'run', sql: `DROP TABLE ${RESULT_PREFIX}${number}` },
        { do: 'run', sql: `DELETE FROM tolva_cards WHERE id = ${number}` },
      ]),
      {
        do: 'run',
        sql: 'INSERT INTO tolva_cards VALUES (?, ?, ?, ?)',
        values: [id, title, query, w.clock.now()],
      },
    ]);
    return (counted as QueryResult).rows[0]?.[0] as number;
  });
}

/** Identifies what an answer has removed from the tables, so that the user can undo it. */
export interface DataUndo {
  turnId: string;
  /** Id of the file that holds the tables as the answer left them. */
  after?: string | undefined;
}

/** Returns null if the answer has removed nothing from the tables. */
export function findDataUndo(w: Workspace, botId: string, turnId: string): DataUndo | null {
  const after = findFileByPath(w, tablesPath(botId))?.id;
  const isLoss = listUndoCopies(w, botId).some(({ path }) => path.endsWith(`/${turnId}`));
  return isLoss ? { turnId, after } : null;
}

/** Restores what an answer has removed. A table that has changed since is kept as a copy. */
export const restoreData = (w: Workspace, botId: string, { turnId, after }: DataUndo) =>
  withJobErrors(
    withTables(w, botId, async (tables) => {
      const earlier = tables.findUndoCopy(turnId);
      if (!earlier) throw notFound('earlier_data');
      const before = w.files.pathOf(earlier.id);
      await tables.change([{ do: 'restore', before, keeps: tables.file?.id !== after }]);
      await removeFile(w, earlier);
    }),
  );

export async function deleteData(w: Workspace, botId: string): Promise<void> {
  const file = findFileByPath(w, tablesPath(botId));
  for (const one of [...(file ? [file] : []), ...listUndoCopies(w, botId)])
    await removeFile(w, one);
}
