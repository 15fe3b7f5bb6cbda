// Works on the tables of one bot in a separate process. An expensive query does not block the
// engine, and it ends at its time limit even when the engine is gone.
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

const MAX_HEAP_BYTES = 512 * 1024 * 1024;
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

const quote = (name) => `"${name.replaceAll('"', '""')}"`;

/** Integers that a JavaScript number cannot hold become strings, so that no digit is lost. */
function toJsonValue(value) {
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
    rows.push(row.map(toJsonValue));
  }
  return { rows, hasMore: false };
}

/** SQLite writes each definition like this, whatever the spelling of the statement was. */
const ownDefinition = /^CREATE (?:TABLE|VIEW|(?:UNIQUE )?INDEX) /i;
const [unsafeNames, tokens, knownFunctions] = process.argv
  .slice(1)
  .map((source) => new RegExp(source, 'gi'));

const readWords = (sql) => (sql.match(tokens) ?? []).filter((token) => !/^(?:--|\/\*)/.test(token));
const toName = (word) => word.replace(/^["`[]|["`\]]$/g, '').toLowerCase();

/** Returns what stands before a bracket in a statement, apart from names of tables. */
function listCalls(sql) {
  const words = readWords(sql);
  const tables = /^create (?:unique )?index/i.test(words.slice(0, 3).join(' '))
    ? /^(?:on|exists)$/i
    : /^(?:table|exists|into|references|with|recursive)$/i;
  const isCall = (_, index) => words[index + 1] === '(' && !tables.test(words[index - 1]);
  return words.filter(isCall).map(toName);
}

/** Returns the first function of the driver that a statement calls and may not use, or a sign that could hide one. */
function findUnknownFunction(db, sql) {
  // For SQLite, `$a(')` is the name of a value, and its quotation mark begins no text.
  const sign = readWords(sql).find((word) => /^[$@#:]$/.test(word));
  if (sign) return sign;
  const isFunction = db.prepare('SELECT 1 FROM pragma_function_list WHERE name = ?');
  const unknown = listCalls(sql).filter((name) => name.search(knownFunctions) < 0);
  return unknown.find((name) => isFunction.get(name));
}

const readDefinitions = (db, schema) =>
  readRows(db.prepare(`SELECT type, name, sql FROM ${schema}.sqlite_schema WHERE sql IS NOT NULL`))
    .rows;

/**
 * Throws if a file defines anything that no bot can create. It may come from an untrusted backup, and tables,
 * views and indexes can run functions that reach other files.
 */
function requireOwnTables(db, schema) {
  for (const [type, name, sql] of readDefinitions(db, schema)) {
    // A column can have any name.
    const names = type === 'table' ? [name, ...listCalls(sql)] : [sql];
    if (!ownDefinition.test(sql) || names.some((one) => one.search(unsafeNames) >= 0))
      throw new Error('These tables were changed elsewhere.');
  }
}

/** Returns what calls an unknown function, also through each other, and the tables that would do so then. */
function listClosed(db) {
  const definitions = readDefinitions(db, 'main').map(([type, name, sql]) => ({
    type,
    name: name.toLowerCase(),
    words: new Set(readWords(sql).map(toName)),
    isClosed: findUnknownFunction(db, sql) !== undefined,
  }));
  const found = definitions.filter(({ isClosed }) => isClosed);
  for (const closed of found)
    for (const one of definitions) {
      const uses = one.type === 'view' && one.words.has(closed.name);
      const isUsed = closed.type !== 'view' && closed.words.has(one.name);
      if (one.isClosed || !(uses || isUsed)) continue;
      one.isClosed = true;
      found.push(one);
    }
  return found.map(({ name }) => name);
}

/** Throws if a statement calls an unknown function. What does so itself can only be deleted. */
function requireKnownFunctions(db, sql) {
  const words = readWords(sql).map(toName);
  const found =
    findUnknownFunction(db, sql) ??
    (words[0] === 'drop' ? undefined : listClosed(db).find((name) => words.includes(name)));
  if (found) throw new Error(`"${found}" cannot be used here.`);
}

const actions = {
  /**
   * Runs one statement, or with `many`, the path of a JSON file, the same statement for each row
   * of values in it.
   */
  run(db, { sql, values, many, limit }) {
    requireKnownFunctions(db, sql);
    const statement = db.prepare(sql);
    if (many) {
      const rows = JSON.parse(readFileSync(many, 'utf8'));
      for (const row of rows) statement.run(...row);
      return { changes: rows.length };
    }
    if (!statement.reader) return { changes: statement.run(...(values ?? [])).changes };
    const columns = statement.columns().map(({ name, type }) => ({ name, type: type ?? '' }));
    return { columns, ...readRows(statement, values, limit) };
  },

  /** Returns all tables with their columns and row counts, and the saved results. */
  describe(db) {
    const names = db.prepare(
      `SELECT name FROM sqlite_schema WHERE type IN ('table', 'view')
        AND name NOT LIKE 'sqlite_%' ORDER BY rowid`,
    );
    const closed = listClosed(db);
    // A view cannot be read after its table was deleted.
    const tryRows = (sql, ...values) => {
      try {
        return readRows(db.prepare(sql), values).rows;
      } catch {
        return [];
      }
    };
    const tables = readRows(names).rows.map(([name]) => {
      const fields = tryRows('SELECT name, type FROM pragma_table_info(?)', name);
      const isClosed = closed.includes(name.toLowerCase());
      const [[rows] = [0]] = isClosed ? [] : tryRows(`SELECT COUNT(*) FROM ${quote(name)}`);
      return { name, columns: fields.map(([field, type]) => ({ name: field, type })), rows };
    });
    const hasCards = tables.some(({ name }) => name === 'tolva_cards');
    const cards =
      'SELECT id, title, sql, updatedAt FROM tolva_cards ORDER BY updatedAt DESC, id DESC';
    return { tables, cards: hasCards ? readRows(db.prepare(cards)).rows : [] };
  },

  /**
   * Restores each table that is missing, was altered or has lost rows since `before`. With
   * `keeps`, the current table is kept as a copy.
   */
  restore(db, { before, keeps }) {
    db.prepare('ATTACH ? AS earlier').run(before);
    requireOwnTables(db, 'earlier');
    // `exec()` would also run what somebody has written behind a definition.
    const define = (sql) => db.prepare(sql).run();
    const list = (schema) =>
      readRows(
        db.prepare(`SELECT type, name, tbl_name, sql FROM ${schema}.sqlite_schema`),
      ).rows.filter(([, name, , sql]) => sql && !/^(sqlite|tolva)_/i.test(name));
    const isKnown = ([, , , sql]) => findUnknownFunction(db, sql) === undefined;
    const hasLostData = ([, name, , sql]) => {
      const now = list('main').find((one) => one[1] === name);
      if (now?.[3] !== sql) return true;
      const [earlierTable, currentTable] = [`earlier.${quote(name)}`, `main.${quote(name)}`];
      const [[lost, left]] = readRows(
        db.prepare(`SELECT EXISTS (SELECT * FROM ${earlierTable} EXCEPT SELECT * FROM ${currentTable}),
          (SELECT COUNT(*) FROM ${earlierTable}) > (SELECT COUNT(*) FROM ${currentTable})`),
      ).rows;
      return lost + left > 0;
    };
    const earlier = list('earlier').filter(isKnown);
    const restored = earlier.filter((one) => one[0] === 'table' && hasLostData(one));
    for (const [, name, , sql] of restored) {
      const currentTable = `main.${quote(name)}`;
      const taken = new Set(list('main').map((one) => one[1].toLowerCase()));
      if (taken.has(name.toLowerCase())) {
        let copy = 2;
        while (taken.has(`${name} ${copy}`.toLowerCase())) copy++;
        if (keeps)
          db.exec(`CREATE TABLE main.${quote(`${name} ${copy}`)} AS SELECT * FROM ${currentTable}`);
        db.exec(`DROP TABLE ${currentTable}`);
      }
      define(sql);
      db.exec(`INSERT INTO ${currentTable} SELECT * FROM earlier.${quote(name)}`);
    }
    // Also restores views and indexes. They are deleted together with their table, and may have
    // been deleted on their own.
    const known = new Set(list('main').map((one) => one[1]));
    for (const [type, name, , sql] of earlier)
      if (type !== 'table' && !known.has(name)) define(sql);
    return restored.map((one) => one[1]);
  },

  async writeParquet(db, { table, path, library }) {
    const { fileWriter, ParquetWriter } = await import(library);
    const from = quote(table);
    requireKnownFunctions(db, `SELECT * FROM ${from}`);
    const columns = readRows(db.prepare('SELECT name FROM pragma_table_info(?)'), [table]).rows;
    // Parquet needs one type for each column, but SQLite stores a type with each value.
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
    const convert = { INT64: BigInt, DOUBLE: Number, UTF8: (value) => String(toJsonValue(value)) };
    let rowCount = 0;
    let group = [];
    const write = async () => {
      const columnData = columns.map(([name], index) => ({
        name,
        data: group.map((row) => (row[index] === null ? null : convert[kinds[index]](row[index]))),
      }));
      await writer.write({ columnData, rowGroupSize: ROWS_PER_GROUP });
      rowCount += group.length;
      group = [];
    };
    for (const row of db.prepare(`SELECT * FROM ${from}`).raw().iterate()) {
      group.push(row);
      if (group.length === ROWS_PER_GROUP) await write();
    }
    if (group.length > 0) await write();
    await writer.finish();
    return { rowCount };
  },
};

/** Changes are made in a copy of the file, so an aborted job leaves nothing half done. */
function openTables(Database, { from, to, most }) {
  if (from && to) copyFileSync(from, to, constants.COPYFILE_FICLONE);
  const db = new Database(to ?? from ?? ':memory:');
  db.defaultSafeIntegers(true);
  db.pragma(`hard_heap_limit = ${MAX_HEAP_BYTES}`);
  // Its views must not call unsafe functions either.
  db.pragma('trusted_schema = 0');
  requireOwnTables(db, 'main');
  if (to) db.pragma('journal_mode = MEMORY');
  else db.pragma('query_only = 1');
  // Limits the size of the file, so that a statement fails before it fills the disk.
  if (to && most !== undefined) {
    const [[size]] = readRows(db.prepare('PRAGMA page_size')).rows;
    db.pragma(`max_page_count = ${Math.max(1, Math.floor(most / size))}`);
  }
  return db;
}

async function runJob({ library, from, to, most, steps }) {
  const db = openTables(require(library), { from, to, most });
  try {
    const results = [];
    // Restoring a table deletes it and creates it again. With foreign keys enabled, this would
    // also delete rows of other tables.
    if (steps.some((step) => step.do === 'restore')) db.pragma('foreign_keys = 0');
    if (to) db.exec('BEGIN');
    for (const step of steps) results.push(await actions[step.do](db, step));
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

/**
 * The database driver keeps a file open until the statements of its job are garbage-collected.
 * Until then, Windows cannot delete it.
 */
async function releaseFiles() {
  globalThis.gc();
  await new Promise(setImmediate);
}

/** Reads one job per line and writes one result per line. The input ends when the engine does. */
async function handleJobs() {
  for await (const line of createInterface({ input: process.stdin })) {
    const job = JSON.parse(line);
    timeoutWorker.postMessage(job.time);
    const response = await runJob(job).catch(({ code, message }) => ({
      error: message,
      isFull: code === 'SQLITE_FULL',
    }));
    timeoutWorker.postMessage(0);
    await releaseFiles();
    process.stdout.write(`${JSON.stringify(response)}\n`);
  }
  process.exit(0);
}

handleJobs();
