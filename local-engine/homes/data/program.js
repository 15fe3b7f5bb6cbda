// Works on the tables of one bot in a process of its own. Whatever a question costs, the engine goes
// on, and the question ends with its time, also when the engine is gone.
const {
  copyFileSync,
  constants,
  fsyncSync,
  openSync,
  closeSync,
  readFileSync,
} = require('node:fs');
const { createInterface } = require('node:readline');
const { Worker } = require('node:worker_threads');

const HEAP = 512 * 1024 * 1024;
const GROUP = 20_000;

/** The thread that asks cannot look at the clock meanwhile. */
const clock = new Worker(
  `let timer;
  require('node:worker_threads').parentPort.on('message', (time) => {
    clearTimeout(timer);
    if (time > 0) timer = setTimeout(() => process.kill(process.pid, 'SIGKILL'), time);
  });`,
  { eval: true },
);

const quote = (name) => `"${name.replaceAll('"', '""')}"`;

/** What JSON can carry, without a digit lost. */
function plain(value) {
  if (typeof value === 'bigint') {
    const number = Number(value);
    return Number.isSafeInteger(number) ? number : String(value);
  }
  if (value === null || typeof value !== 'object') return value;
  return `(${value.byteLength} bytes)`;
}

function readRows(statement, values = [], limit = Number.POSITIVE_INFINITY) {
  const rows = [];
  for (const row of statement.raw().iterate(...values)) {
    if (rows.length >= limit) return { rows, hasMore: true };
    rows.push(row.map(plain));
  }
  return { rows, hasMore: false };
}

const works = {
  /** One statement, or the same one with many rows of values, which may lie in a file. */
  run(db, { sql, values, many, limit }) {
    const statement = db.prepare(sql);
    if (many) {
      const rows = typeof many === 'string' ? JSON.parse(readFileSync(many, 'utf8')) : many;
      for (const row of rows) statement.run(...row);
      return { changes: rows.length };
    }
    if (!statement.reader) return { changes: statement.run(...(values ?? [])).changes };
    const columns = statement.columns().map(({ name, type }) => ({ name, type: type ?? '' }));
    return { columns, ...readRows(statement, values, limit) };
  },

  /** All tables with their columns and how many rows they have, and the results that were saved. */
  describe(db) {
    const names = db.prepare(
      `SELECT name FROM sqlite_schema WHERE type IN ('table', 'view')
        AND name NOT LIKE 'sqlite_%' ORDER BY rowid`,
    );
    const tables = readRows(names).rows.map(([name]) => {
      const fields = db.prepare('SELECT name, type FROM pragma_table_info(?)');
      const columns = readRows(fields, [name]).rows.map(([field, type]) => ({ name: field, type }));
      try {
        const [[rows]] = readRows(db.prepare(`SELECT COUNT(*) FROM ${quote(name)}`)).rows;
        return { name, columns, rows };
      } catch {
        // A view whose table has gone.
        return { name, columns, rows: 0 };
      }
    });
    const hasCards = tables.some(({ name }) => name === 'tolva_cards');
    const cards =
      'SELECT id, title, sql, updatedAt FROM tolva_cards ORDER BY updatedAt DESC, id DESC';
    return { tables, cards: hasCards ? readRows(db.prepare(cards)).rows : [] };
  },

  /** Brings back what an earlier state had and this one lacks, table by table. `keeps` leaves a copy of
   * each one as it is now. */
  restore(db, { before, keeps }) {
    db.prepare('ATTACH ? AS earlier').run(before);
    const list = (schema) =>
      readRows(
        db.prepare(`SELECT type, name, tbl_name, sql FROM ${schema}.sqlite_schema`),
      ).rows.filter(([, name, , sql]) => sql && !/^(sqlite|tolva)_/i.test(name));
    const isLacking = ([, name, , sql]) => {
      const now = list('main').find((one) => one[1] === name);
      if (now?.[3] !== sql) return true;
      const [then, here] = [`earlier.${quote(name)}`, `main.${quote(name)}`];
      const [[lost, left]] = readRows(
        db.prepare(`SELECT EXISTS (SELECT * FROM ${then} EXCEPT SELECT * FROM ${here}),
          (SELECT COUNT(*) FROM ${then}) > (SELECT COUNT(*) FROM ${here})`),
      ).rows;
      return lost + left > 0;
    };
    const earlier = list('earlier');
    const restored = earlier.filter((one) => one[0] === 'table' && isLacking(one));
    for (const [, name, , sql] of restored) {
      const here = `main.${quote(name)}`;
      const taken = new Set(list('main').map((one) => one[1].toLowerCase()));
      if (taken.has(name.toLowerCase())) {
        let copy = 2;
        while (taken.has(`${name} ${copy}`.toLowerCase())) copy++;
        if (keeps)
          db.exec(`CREATE TABLE main.${quote(`${name} ${copy}`)} AS SELECT * FROM ${here}`);
        db.exec(`DROP TABLE ${here}`);
      }
      db.exec(sql);
      db.exec(`INSERT INTO ${here} SELECT * FROM earlier.${quote(name)}`);
    }
    // Views and indexes went with their tables, or by themselves.
    const known = new Set(list('main').map((one) => one[1]));
    for (const [type, name, , sql] of earlier)
      if (type !== 'table' && !known.has(name)) db.exec(sql);
    return restored.map((one) => one[1]);
  },

  /** Writes a whole table as Parquet, group by group. */
  async writeParquet(db, { table, path, library }) {
    const { fileWriter, ParquetWriter } = await import(library);
    const from = quote(table);
    const columns = readRows(db.prepare('SELECT name FROM pragma_table_info(?)'), [table]).rows;
    // SQLite keeps a type with each value, Parquet one with each column.
    const kinds = columns.map(([name]) => {
      const found = db.prepare(`SELECT DISTINCT typeof(${quote(name)}) FROM ${from}`);
      const types = readRows(found)
        .rows.flat()
        .filter((type) => type !== 'null');
      if (types.length > 0 && types.every((type) => type === 'integer')) return 'INT64';
      const isNumeric = types.length > 0 && types.every((type) => /^(integer|real)$/.test(type));
      return isNumeric ? 'DOUBLE' : 'UTF8';
    });
    const elements = columns.map(([name], index) => ({
      name,
      repetition_type: 'OPTIONAL',
      ...(kinds[index] === 'UTF8'
        ? { type: 'BYTE_ARRAY', converted_type: 'UTF8' }
        : { type: kinds[index] }),
    }));
    const schema = [{ name: 'root', num_children: columns.length }, ...elements];
    const writer = new ParquetWriter({ writer: fileWriter(path), schema });
    const convert = { INT64: BigInt, DOUBLE: Number, UTF8: (value) => String(plain(value)) };
    let rowCount = 0;
    let group = [];
    const write = async () => {
      const columnData = columns.map(([name], index) => ({
        name,
        data: group.map((row) => (row[index] === null ? null : convert[kinds[index]](row[index]))),
      }));
      await writer.write({ columnData, rowGroupSize: GROUP });
      rowCount += group.length;
      group = [];
    };
    for (const row of db.prepare(`SELECT * FROM ${from}`).raw().iterate()) {
      group.push(row);
      if (group.length === GROUP) await write();
    }
    if (group.length > 0) await write();
    await writer.finish();
    return { rowCount };
  },
};

/** What is changed is a copy: a job that is cut off leaves nothing half done. */
function openTables(Database, { from, to, most }) {
  if (from && to) copyFileSync(from, to, constants.COPYFILE_FICLONE);
  const db = new Database(to ?? from ?? ':memory:');
  db.defaultSafeIntegers(true);
  db.pragma(`hard_heap_limit = ${HEAP}`);
  // The file may come from a foreign backup: its views reach nothing outside.
  db.pragma('trusted_schema = 0');
  if (to) db.pragma('journal_mode = MEMORY');
  else db.pragma('query_only = 1');
  // A statement ends where the room does, before it has filled the disk.
  if (to && most !== undefined) {
    const [[size]] = readRows(db.prepare('PRAGMA page_size')).rows;
    db.pragma(`max_page_count = ${Math.max(1, Math.floor(most / size))}`);
  }
  return db;
}

async function work({ library, from, to, most, steps }) {
  const db = openTables(require(library), { from, to, most });
  try {
    const results = [];
    // What goes for a moment takes nothing of other tables with it.
    if (steps.some((step) => step.do === 'restore')) db.pragma('foreign_keys = 0');
    if (to) db.exec('BEGIN');
    for (const step of steps) results.push(await works[step.do](db, step));
    if (to) db.exec('COMMIT');
    return { results };
  } finally {
    db.close();
    if (to) {
      const file = openSync(to, 'r+');
      fsyncSync(file);
      closeSync(file);
    }
  }
}

/** A job is a line, and so is its answer. Without an engine nothing comes any more. */
async function answerAll() {
  for await (const line of createInterface({ input: process.stdin })) {
    const job = JSON.parse(line);
    clock.postMessage(job.time);
    const answer = await work(job).catch(({ code, message }) => ({
      error: message,
      isFull: code === 'SQLITE_FULL',
    }));
    clock.postMessage(0);
    process.stdout.write(`${JSON.stringify(answer)}\n`);
  }
  process.exit(0);
}

answerAll();
