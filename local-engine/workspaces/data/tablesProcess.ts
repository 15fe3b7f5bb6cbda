import { constants, copyFileSync, readFileSync, writeFileSync } from 'node:fs';
import { createInterface } from 'node:readline';
import { Worker } from 'node:worker_threads';
import { type Cell, IsolatedDatabase, SqlFailure } from '../../base/database/isolatedDatabase';
import type { QueryResult, Step, TablesContents, TablesRequest } from './runTablesJob';

// Works on the tables of one bot in a separate process. An expensive query does not block the
// engine, and it ends at its time limit even when the engine is gone.

const ROWS_PER_GROUP = 20_000;

/** A running query blocks this thread, so a worker thread enforces the time limit. */
const timeoutWorker = new Worker(
  `let timer;
  require('node:worker_threads').parentPort.on('message', (time) => {
    clearTimeout(timer);
    if (time > 0) timer = setTimeout(() => process.kill(process.pid, 'SIGKILL'), time);
  });`,
  { eval: true },
);

const quote = (name: string) => `"${name.replaceAll('"', '""')}"`;

/** Integers that a JavaScript number cannot hold become strings, so that no digit is lost. */
function toJsonValue(value: Cell): string | number | null {
  if (typeof value === 'bigint') return String(value);
  return value instanceof Uint8Array ? `(${value.byteLength} bytes)` : value;
}

function readRows(rows: Iterable<Cell[]>, limit = Number.POSITIVE_INFINITY) {
  const found: QueryResult['rows'] = [];
  for (const row of rows) {
    if (found.length >= limit) return { rows: found, hasMore: true };
    found.push(row.map(toJsonValue));
  }
  return { rows: found, hasMore: false };
}

type StepOf<Name extends Step['do']> = Extract<Step, { do: Name }>;

/**
 * Runs one statement, or with `many`, the path of a JSON file, the same statement for each row of
 * values in it.
 */
function run(db: IsolatedDatabase, { sql, values = [], many, limit }: StepOf<'run'>) {
  if (many) {
    const rows: Cell[][] = JSON.parse(readFileSync(many, 'utf8'));
    db.runEach(sql, rows);
    return { changes: rows.length };
  }
  const columns = db.describe(sql);
  if (columns.length === 0) return { changes: db.run(sql, ...values) };
  return { columns, ...readRows(db.read(sql, ...values), limit) };
}

/** Returns all tables with their columns and row counts, and the saved results. */
function describe(db: IsolatedDatabase): TablesContents {
  // A view cannot be read after its table was deleted.
  const tryRows = (sql: string, ...values: Cell[]) => {
    try {
      return readRows(db.read(sql, ...values)).rows;
    } catch {
      return [];
    }
  };
  const names = `SELECT name FROM sqlite_schema WHERE type IN ('table', 'view')
    AND name NOT LIKE 'sqlite_%' ORDER BY rowid`;
  const tables = readRows(db.read(names)).rows.map(([name]) => {
    const fields = tryRows('SELECT name, type FROM pragma_table_info(?)', String(name));
    const [[rows] = [0]] = tryRows(`SELECT COUNT(*) FROM ${quote(String(name))}`);
    const columns = fields.map(([field, type]) => ({ name: String(field), type: String(type) }));
    return { name: String(name), columns, rows: Number(rows) };
  });
  const hasCards = tables.some(({ name }) => name === 'tolva_cards');
  const cards =
    'SELECT id, title, sql, updatedAt FROM tolva_cards ORDER BY updatedAt DESC, id DESC';
  return { tables, cards: hasCards ? readRows(db.read(cards)).rows : [] };
}

/**
 * Restores each table that is missing, was altered or has lost rows since `before`. With `keeps`,
 * the current table is kept as a copy.
 */
function restore(db: IsolatedDatabase, { before, keeps }: StepOf<'restore'>): string[] {
  db.attach(before, 'earlier');
  const list = (schema: string) =>
    readRows(db.read(`SELECT type, name, sql FROM ${schema}.sqlite_schema`))
      .rows.map(([type, name, sql]) => ({ type, name: String(name), sql: String(sql ?? '') }))
      .filter(({ name, sql }) => sql && !/^(sqlite|tolva)_/i.test(name));
  const hasLostData = ({ name, sql }: { name: string; sql: string }) => {
    if (list('main').find((one) => one.name === name)?.sql !== sql) return true;
    const [earlierTable, currentTable] = [`earlier.${quote(name)}`, `main.${quote(name)}`];
    const lost = `SELECT EXISTS (SELECT * FROM ${earlierTable} EXCEPT SELECT * FROM ${currentTable})
      OR (SELECT COUNT(*) FROM ${earlierTable}) > (SELECT COUNT(*) FROM ${currentTable})`;
    return readRows(db.read(lost)).rows[0]?.[0] === 1;
  };
  const earlier = list('earlier');
  const restored = earlier.filter((one) => one.type === 'table' && hasLostData(one));
  for (const { name, sql } of restored) {
    const currentTable = `main.${quote(name)}`;
    const taken = new Set(list('main').map((one) => one.name.toLowerCase()));
    if (taken.has(name.toLowerCase())) {
      let copy = 2;
      while (taken.has(`${name} ${copy}`.toLowerCase())) copy++;
      const copied = `main.${quote(`${name} ${copy}`)}`;
      if (keeps) db.run(`CREATE TABLE ${copied} AS SELECT * FROM ${currentTable}`);
      db.run(`DROP TABLE ${currentTable}`);
    }
    db.run(sql);
    db.run(`INSERT INTO ${currentTable} SELECT * FROM earlier.${quote(name)}`);
  }
  // Also restores views and indexes. They are deleted together with their table, and may have
  // been deleted on their own.
  const known = new Set(list('main').map(({ name }) => name));
  for (const { type, name, sql } of earlier) {
    if (type === 'table' || known.has(name)) continue;
    try {
      db.run(sql);
    } catch {
      // An earlier version of SQLite may have had other functions. The rows are worth more.
    }
  }
  return restored.map(({ name }) => name);
}

async function writeParquet(db: IsolatedDatabase, { table, path }: StepOf<'writeParquet'>) {
  const { fileWriter, ParquetWriter } = await import('hyparquet-writer');
  const from = quote(table);
  const columns = readRows(db.read('SELECT name FROM pragma_table_info(?)', table)).rows.flat();
  // Parquet needs one type for each column, but SQLite stores a type with each value.
  const kinds = columns.map((name) => {
    const found = db.read(`SELECT DISTINCT typeof(${quote(String(name))}) FROM ${from}`);
    const types = [...found].flat().filter((type) => type !== 'null');
    if (types.length > 0 && types.every((type) => type === 'integer')) return 'INT64';
    const isNumeric = types.length > 0 && types.every((type) => /^(integer|real)$/.test(`${type}`));
    return isNumeric ? 'DOUBLE' : 'UTF8';
  });
  const elements = columns.map((name, index) => {
    const kind = kinds[index] ?? 'UTF8';
    const type =
      kind === 'UTF8'
        ? ({ type: 'BYTE_ARRAY', converted_type: 'UTF8' } as const)
        : ({ type: kind } as const);
    return { name: String(name), repetition_type: 'OPTIONAL' as const, ...type };
  });
  const schema = [{ name: 'root', num_children: columns.length }, ...elements];
  const writer = new ParquetWriter({ writer: fileWriter(path), schema });
  const convert = {
    INT64: (value: Cell) => BigInt(value as number),
    DOUBLE: Number,
    UTF8: (value: Cell) => String(toJsonValue(value)),
  };
  let rowCount = 0;
  let group: Cell[][] = [];
  const write = async () => {
    const columnData = elements.map(({ name }, index) => ({
      name,
      data: group.map(([...row]) => {
        const value = row[index] ?? null;
        return value === null ? null : convert[kinds[index] ?? 'UTF8'](value);
      }),
    }));
    await writer.write({ columnData, rowGroupSize: ROWS_PER_GROUP });
    rowCount += group.length;
    group = [];
  };
  for (const row of db.read(`SELECT * FROM ${from}`)) {
    group.push(row);
    if (group.length === ROWS_PER_GROUP) await write();
  }
  if (group.length > 0) await write();
  await writer.finish();
  return { rowCount };
}

function runStep(db: IsolatedDatabase, step: Step): unknown {
  if (step.do === 'run') return run(db, step);
  if (step.do === 'describe') return describe(db);
  return step.do === 'restore' ? restore(db, step) : writeParquet(db, step);
}

/** Changes are made in a copy of the file, so an aborted job leaves nothing half done. */
async function openTables({ from, to, most }: TablesRequest): Promise<IsolatedDatabase> {
  if (!to) return IsolatedDatabase.open(from);
  if (from) copyFileSync(from, to, constants.COPYFILE_FICLONE);
  else writeFileSync(to, '', { mode: 0o600 });
  const db = await IsolatedDatabase.open(to, 'r+');
  // Limits the size of the file, so that a statement fails before it fills the disk.
  if (most !== undefined) {
    const [[size] = []] = db.read('PRAGMA page_size');
    db.run(`PRAGMA max_page_count = ${Math.max(1, Math.floor(most / Number(size)))}`);
  }
  return db;
}

async function runJob(job: TablesRequest): Promise<unknown[]> {
  const db = await openTables(job);
  const results = [];
  try {
    // Restoring a table deletes it and creates it again. With foreign keys enabled, this would
    // also delete rows of other tables.
    if (!job.steps.some((step) => step.do === 'restore')) db.run('PRAGMA foreign_keys = 1');
    if (job.to) db.run('BEGIN');
    for (const step of job.steps) results.push(await runStep(db, step));
    if (job.to) db.run('COMMIT');
    return results;
  } finally {
    db.close();
  }
}

/** Reads one job per line and writes one result per line. The input ends when the engine does. */
for await (const line of createInterface({ input: process.stdin })) {
  const job: TablesRequest = JSON.parse(line);
  timeoutWorker.postMessage(job.time);
  const response = await runJob(job).then(
    (results) => ({ results }),
    (error) => ({
      error: error.message,
      isFull: error instanceof SqlFailure && error.isFull,
    }),
  );
  timeoutWorker.postMessage(0);
  process.stdout.write(`${JSON.stringify(response)}\n`);
}
process.exit(0);
