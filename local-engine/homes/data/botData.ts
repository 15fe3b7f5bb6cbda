import { createReadStream } from 'node:fs';
import { rm } from 'node:fs/promises';
import { notFound, Refusal } from '../../base/http/refusal';
import { newId } from '../../base/ids';
import { readApart } from '../../base/readApart';
import type { Workspace } from '../../context';
import {
  addFile,
  findFileByPath,
  listUnsentFiles,
  removeFile,
  type StoredFile,
} from '../files/files';
import { type DataTarget, listEarlier, quote, RESULT, tablesPath, withTables } from './botTables';
import { checkSql, hasLost, isQuestion, SqlRefusal } from './checkSql';
import { type LaidOut, typedColumns } from './layOutTable';
import type { Figures } from './readFigures';
import { type Cell, type Column, JobFailure, type Rows, type Step } from './runJob';

/** Millions of cells take their time. */
const READ_WITHIN = 120_000;

/** What a screen is told when a job fails. */
async function asRefusal<Result>(work: Promise<Result>): Promise<Result> {
  try {
    return await work;
  } catch (error) {
    if (error instanceof JobFailure) throw new Refusal(422, 'data_failed', error.message);
    throw error;
  }
}

export const describeData = (w: Workspace, botId: string) =>
  asRefusal(withTables(w, botId, (tables) => tables.describe()));

export const readDataPage = (
  w: Workspace,
  botId: string,
  target: DataTarget,
  { offset, limit }: { offset: number; limit: number },
) =>
  asRefusal(
    withTables(w, botId, async (tables) => {
      const { rowCount, results } = await tables.find(target, (table) => [
        {
          do: 'run',
          sql: `SELECT * FROM ${quote(table)} LIMIT ? OFFSET ?`,
          values: [limit, offset],
        },
      ]);
      const { columns, rows } = results[0] as Rows;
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

/** Writes a whole table into the bot's files, in the place of an earlier one of that name. */
export const exportData = (w: Workspace, botId: string, target: DataTarget) =>
  asRefusal(
    withTables(w, botId, async (tables) => {
      const path = `${w.files.pathOf(newId())}.part`;
      try {
        const { title, rowCount } = await tables.find(
          target,
          (table) => [{ do: 'writeParquet', table, path }],
          50_000,
        );
        const name = fileNameOf(title);
        const file = await addFile(w, {
          name,
          mime: 'application/vnd.apache.parquet',
          content: createReadStream(path),
          botId,
        });
        for (const old of listUnsentFiles(w, botId)) {
          if (old.name === name && old.id !== file.id) await removeFile(w, old);
        }
        return { file, rowCount };
      } finally {
        await rm(path, { force: true });
      }
    }),
  );

/** Runs one statement of the bot. What it may lose of the tables comes back with the answer's Undo. */
export function runSql(w: Workspace, botId: string, sql: string, limit: number, turnId?: string) {
  checkSql(sql);
  const steps: Step[] = [{ do: 'run', sql, limit }];
  return withTables(w, botId, async (tables) => {
    const [result] = await (isQuestion(sql)
      ? tables.read(steps)
      : tables.change(steps, ([result]) => (hasLost(sql, result) ? turnId : undefined)));
    return result as Rows | { changes: number };
  });
}

interface NewTable {
  name: string;
  columns: Column[];
  /** Themselves, or the file in which they lie. */
  rows: Cell[][] | string;
}

function makeTable(
  w: Workspace,
  botId: string,
  { name, columns, rows }: NewTable,
  isReplacing: boolean,
  turnId?: string,
): Promise<unknown> {
  if (!name.trim() || /^(tolva|sqlite)_/i.test(name)) {
    throw new SqlRefusal('The table needs another name.');
  }
  const table = quote(name);
  const places = columns.map(() => '?').join(', ');
  const fields = columns.map((column) => `${quote(column.name)} ${column.type}`).join(', ');
  return withTables(w, botId, (tables) =>
    tables.change(
      [
        ...(isReplacing ? [{ do: 'run' as const, sql: `DROP TABLE IF EXISTS ${table}` }] : []),
        { do: 'run', sql: `CREATE TABLE ${table} (${fields})` },
        { do: 'run', sql: `INSERT INTO ${table} VALUES (${places})`, many: rows },
      ],
      () => (isReplacing ? turnId : undefined),
    ),
  );
}

/** Makes a table of figures. One of that name is only replaced when that is wanted. */
export const keepTable = (
  w: Workspace,
  botId: string,
  table: Figures & { name: string },
  isReplacing: boolean,
): Promise<unknown> => makeTable(w, botId, { ...table, columns: typedColumns(table) }, isReplacing);

/** The same of a file, however long it is; gives the number of rows, or null when it holds no table. */
export async function keepFile(
  w: Workspace,
  botId: string,
  { file, name }: { file: StoredFile; name: string },
  isReplacing: boolean,
  turnId?: string,
): Promise<number | null> {
  const rows = `${w.files.pathOf(newId())}.part`;
  try {
    const content = JSON.stringify({ from: w.files.pathOf(file.id), to: rows });
    const { accountId } = w;
    const reading = { as: 'table', accountId, content, within: READ_WITHIN } as const;
    const found = await readApart(w.settings.readerPath, reading);
    if (!found) return null;
    const { columns, count }: LaidOut = JSON.parse(found);
    await makeTable(w, botId, { name, columns, rows }, isReplacing, turnId);
    return count;
  } finally {
    await rm(rows, { force: true });
  }
}

/** Saves what a question finds, as it is now. One with the same title makes room for it. */
export function saveResult(w: Workspace, botId: string, title: string, sql: string) {
  checkSql(sql);
  if (!/^\s*(select|values|with)\b/i.test(sql)) throw new SqlRefusal('Give a question to save.');
  return withTables(w, botId, async (tables) => {
    const { cards } = await tables.describe();
    const numbers = cards.map(({ id }) => Number(id.slice(2)));
    const id = Math.max(0, ...numbers) + 1;
    const question = sql.trim().replace(/;\s*$/, '');
    const old = cards.filter((card) => card.title === title).map((card) => card.id.slice(2));
    const [, counted] = await tables.change([
      { do: 'run', sql: `CREATE TABLE ${RESULT}${id} AS ${question}` },
      { do: 'run', sql: `SELECT COUNT(*) FROM ${RESULT}${id}` },
      {
        do: 'run',
        sql: 'CREATE TABLE IF NOT EXISTS tolva_cards (id INTEGER PRIMARY KEY, title, sql, updatedAt)',
      },
      ...old.flatMap((number): Step[] => [
        { do: 'run', sql: `DROP TABLE ${RESULT}${number}` },
        { do: 'run', sql: `DELETE FROM tolva_cards WHERE id = ${number}` },
      ]),
      {
        do: 'run',
        sql: 'INSERT INTO tolva_cards VALUES (?, ?, ?, ?)',
        values: [id, title, question, w.clock.now()],
      },
    ]);
    return (counted as Rows).rows[0]?.[0] as number;
  });
}

/** What an answer has lost of the tables, for its Undo. */
export interface DataRequest {
  turnId: string;
  /** The tables as the answer left them. */
  after?: string | undefined;
}

/** Names the state in which an answer has left the tables; nothing when it has lost none of them. */
export function describeLoss(w: Workspace, botId: string, turnId: string): DataRequest | null {
  const after = findFileByPath(w, tablesPath(botId))?.id;
  const isLoss = listEarlier(w, botId).some(({ path }) => path.endsWith(`/${turnId}`));
  return isLoss ? { turnId, after } : null;
}

/** Brings back what an answer has lost. A table that has changed since stays beside the earlier one. */
export const restoreData = (w: Workspace, botId: string, { turnId, after }: DataRequest) =>
  asRefusal(
    withTables(w, botId, async (tables) => {
      const earlier = tables.findEarlier(turnId);
      if (!earlier) throw notFound('earlier_data');
      const before = w.files.pathOf(earlier.id);
      await tables.change([{ do: 'restore', before, keeps: tables.file?.id !== after }]);
      await removeFile(w, earlier);
    }),
  );

/** Takes the tables of a bot away with it. */
export async function forgetData(w: Workspace, botId: string): Promise<void> {
  const file = findFileByPath(w, tablesPath(botId));
  for (const one of [...(file ? [file] : []), ...listEarlier(w, botId)]) await removeFile(w, one);
}
