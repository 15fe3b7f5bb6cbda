import { randomUUID } from 'node:crypto';
import {
  closeSync,
  fstatSync,
  fsyncSync,
  ftruncateSync,
  openSync,
  readSync,
  writeSync,
} from 'node:fs';
import startSqlite, {
  type Database,
  type PreparedStatement,
  type Sqlite3Result,
  type SqlValue,
} from '@sqlite.org/sqlite-wasm';
import type { Value } from './database';

type Sqlite = Awaited<ReturnType<typeof startSqlite>>;

const FILE_SYSTEM = 'tolva';
/** The name by which SQLite knows the file that is opened first. */
const MAIN = 'main';
/** Where the first page of a file says how it was written. */
const LOG_FLAGS = { start: 18, end: 20 };
const MAX_HEAP_BYTES = 512 * 1024 * 1024;
const decoder = new TextDecoder('utf-8', { ignoreBOM: true });

/** Gives SQLite the files in `files`, by the names that they have there. It sees no others. */
function addFileSystem({ capi, wasm, vfs }: Sqlite, files: Map<string, number>): void {
  /** The open files, by the addresses at which SQLite keeps its records of them. */
  const openFiles = new Map<number, number>();
  const io = new capi.sqlite3_io_methods();
  const system = new capi.sqlite3_vfs();
  Object.assign(io, { $iVersion: 1 });
  const { $xRandomness, $xSleep, $xCurrentTime } = Object(
    new capi.sqlite3_vfs(capi.sqlite3_vfs_find(null)),
  );
  Object.assign(system, {
    $iVersion: 1,
    $szOsFile: new capi.sqlite3_file().structInfo.sizeof,
    $mxPathname: 100,
    $xRandomness,
    $xSleep,
    $xCurrentTime,
  });

  /** An exception must not pass through SQLite, which only understands numbers. */
  const work = (
    address: number,
    change: (file: number) => Sqlite3Result | undefined,
  ): Sqlite3Result => {
    try {
      return change(openFiles.get(address) ?? -1) ?? capi.SQLITE_OK;
    } catch (error) {
      const isFull = (error as NodeJS.ErrnoException).code === 'ENOSPC';
      return isFull ? capi.SQLITE_FULL : capi.SQLITE_IOERR;
    }
  };
  const doNothing = () => capi.SQLITE_OK;
  const bytesAt = (address: number, length: number) =>
    wasm.heap8u().subarray(address, address + length);

  vfs.installVfs({
    io: {
      struct: io,
      methods: {
        xClose: (address) => work(address, () => void openFiles.delete(address)),
        xRead: (address, to, length, from) =>
          work(address, (file) => {
            const bytes = bytesAt(to, length);
            const count = readSync(file, bytes, 0, length, Number(from));
            bytes.fill(0, count);
            // A file may say that it was written with a separate log, which does not exist here.
            if (Number(from) === 0 && count > LOG_FLAGS.end)
              bytes.fill(1, LOG_FLAGS.start, LOG_FLAGS.end);
            return count < length ? capi.SQLITE_IOERR_SHORT_READ : undefined;
          }),
        xWrite: (address, from, length, to) =>
          work(address, (file) => {
            let written = 0;
            while (written < length) {
              const rest = bytesAt(from + written, length - written);
              written += writeSync(file, rest, 0, rest.length, Number(to) + written);
            }
            return undefined;
          }),
        xTruncate: (address, size) =>
          work(address, (file) => void ftruncateSync(file, Number(size))),
        xSync: (address) => work(address, (file) => void fsyncSync(file)),
        xFileSize: (address, to) =>
          work(address, (file) => void wasm.poke64(to, BigInt(fstatSync(file).size))),
        // Nobody else uses the files.
        xLock: doNothing,
        xUnlock: doNothing,
        xCheckReservedLock: (address, to) => work(address, () => void wasm.poke32(to, 0)),
        xFileControl: () => capi.SQLITE_NOTFOUND,
        xDeviceCharacteristics: () => 0,
      },
    },
    vfs: {
      struct: system,
      name: FILE_SYSTEM,
      methods: {
        xOpen: (_, nameAt, address, flags, flagsTo) => {
          const file = files.get(wasm.cstrToJs(nameAt) ?? '');
          if (file === undefined) return capi.SQLITE_CANTOPEN;
          openFiles.set(address, file);
          new capi.sqlite3_file(address).$pMethods = io.pointer;
          if (flagsTo) wasm.poke32(flagsTo, flags);
          return capi.SQLITE_OK;
        },
        xDelete: doNothing,
        xAccess: (_, nameAt, __, to) => {
          wasm.poke32(to, Number(files.has(wasm.cstrToJs(nameAt) ?? '')));
          return capi.SQLITE_OK;
        },
        xFullPathname: (_, nameAt, length, to) =>
          wasm.cstrncpy(to, nameAt, length) < length ? capi.SQLITE_OK : capi.SQLITE_CANTOPEN,
      },
    },
  });
}

const findPattern = (_: number, pattern: SqlValue, text: SqlValue) =>
  pattern === null || text === null ? null : Number(new RegExp(`${pattern}`, 'u').test(`${text}`));

/** Integers that a number cannot hold are of type `bigint`. */
export type Cell = Value | bigint;

export class SqlFailure extends Error {
  constructor(
    message: string,
    readonly isFull: boolean,
  ) {
    super(message);
  }
}

/**
 * An SQLite database for SQL and files that others have written. SQLite runs as WebAssembly here: whatever a fault in
 * it lets them do, they reach nothing but its own memory and the given files.
 */
export class IsolatedDatabase {
  private constructor(
    private readonly sqlite: Sqlite,
    private readonly db: Database,
    private readonly files: Map<string, number>,
    private readonly mode: 'r' | 'r+',
  ) {}

  /**
   * Opens a file that nobody else writes. Without a path, the database is in memory. Each has an SQLite of its own, so
   * that nothing is left of a file for the next one.
   */
  static async open(path?: string, mode: 'r' | 'r+' = 'r'): Promise<IsolatedDatabase> {
    const files = new Map<string, number>();
    const sqlite = await startSqlite();
    addFileSystem(sqlite, files);
    if (path) files.set(MAIN, openSync(path, mode));
    const db = path ? new sqlite.oo1.DB(MAIN, 'w', FILE_SYSTEM) : new sqlite.oo1.DB();
    const { capi } = sqlite;
    // SQL cannot damage the file, by which Undo would be lost.
    capi.sqlite3_db_config(db, capi.SQLITE_DBCONFIG_DEFENSIVE, 1, 0);
    db.createFunction('uuid', () => randomUUID());
    db.createFunction('regexp', findPattern, { deterministic: true });
    const isolated = new IsolatedDatabase(sqlite, db, files, mode);
    try {
      isolated.run(`PRAGMA hard_heap_limit = ${MAX_HEAP_BYTES}`);
      isolated.run(mode === 'r' ? 'PRAGMA query_only = 1' : 'PRAGMA journal_mode = MEMORY');
      return isolated;
    } catch (error) {
      isolated.close();
      throw error;
    }
  }

  /** Adds another file. Its tables are found behind this name, and only read. */
  attach(path: string, name: string): void {
    this.files.set(name, openSync(path, 'r'));
    this.run(`ATTACH '${name}' AS ${name}`);
  }

  /** Returns the columns of a statement. It has none if it returns no rows. */
  describe(sql: string): { name: string; type: string }[] {
    const statement = this.prepare(sql);
    try {
      return Array.from({ length: statement.columnCount }, (_, index) => ({
        name: statement.getColumnName(index),
        type: this.sqlite.capi.sqlite3_column_decltype(statement, index) ?? '',
      }));
    } finally {
      statement.finalize();
    }
  }

  /** Runs a statement and returns its rows one by one, so that a large result needs little memory. */
  *read(sql: string, ...values: Cell[]): Generator<Cell[]> {
    const statement = this.prepare(sql);
    try {
      this.bind(statement, values);
      while (this.step(statement)) yield this.readRow(statement);
    } finally {
      statement.finalize();
    }
  }

  /** Runs a statement once for each row of values. */
  runEach(sql: string, rows: Iterable<Cell[]>): void {
    const statement = this.prepare(sql);
    try {
      for (const values of rows) {
        this.bind(statement, values);
        while (this.step(statement));
        this.sqlite.wasm.exports.sqlite3_reset(statement.pointer);
      }
    } finally {
      statement.finalize();
    }
  }

  /** Runs a statement and returns how many rows it has changed, without those that followed from it. */
  run(sql: string, ...values: Cell[]): number {
    const before = this.db.changes(true);
    this.runEach(sql, [values]);
    return this.db.changes(true) === before ? 0 : this.db.changes();
  }

  close(): void {
    this.db.close();
    for (const file of this.files.values()) {
      // SQLite itself only does so after a change, and the file can be a new copy.
      if (this.mode === 'r+' && file === this.files.get(MAIN)) fsyncSync(file);
      closeSync(file);
    }
  }

  private prepare(sql: string): PreparedStatement {
    try {
      return this.db.prepare(sql);
    } catch {
      throw this.createFailure();
    }
  }

  // The library's own functions check each argument, which takes ten times as long as these.

  private bind({ pointer }: PreparedStatement, values: Cell[]): void {
    const { wasm, capi } = this.sqlite;
    const sqlite = wasm.exports;
    values.forEach((value, index) => {
      const to = [pointer, index + 1];
      if (value === null) sqlite.sqlite3_bind_null(...to);
      else if (typeof value === 'bigint' || Number.isSafeInteger(value))
        sqlite.sqlite3_bind_int64(...to, BigInt(value as number));
      else if (typeof value === 'number') sqlite.sqlite3_bind_double(...to, value);
      else {
        const bytes = typeof value === 'string' ? Buffer.from(value) : value;
        const bind =
          typeof value === 'string' ? sqlite.sqlite3_bind_text : sqlite.sqlite3_bind_blob;
        const start = wasm.alloc(bytes.length + 1);
        wasm.heap8u().set(bytes, start);
        bind(...to, start, bytes.length, capi.SQLITE_WASM_DEALLOC);
      }
    });
  }

  private step({ pointer }: PreparedStatement): boolean {
    const { wasm, capi } = this.sqlite;
    const result = wasm.exports.sqlite3_step(pointer);
    if (result !== capi.SQLITE_ROW && result !== capi.SQLITE_DONE) throw this.createFailure();
    return result === capi.SQLITE_ROW;
  }

  private readRow({ pointer, columnCount }: PreparedStatement): Cell[] {
    const { wasm, capi } = this.sqlite;
    const sqlite = wasm.exports;
    return Array.from({ length: columnCount }, (_, index) => {
      const type = sqlite.sqlite3_column_type(pointer, index);
      if (type === capi.SQLITE_NULL) return null;
      if (type === capi.SQLITE_FLOAT) return sqlite.sqlite3_column_double(pointer, index);
      if (type === capi.SQLITE_INTEGER) {
        const value: bigint = sqlite.sqlite3_column_int64(pointer, index);
        return Number.isSafeInteger(Number(value)) ? Number(value) : value;
      }
      const isText = type === capi.SQLITE_TEXT;
      const start = isText
        ? sqlite.sqlite3_column_text(pointer, index)
        : sqlite.sqlite3_column_blob(pointer, index);
      const end = start + sqlite.sqlite3_column_bytes(pointer, index);
      const bytes = wasm.heap8u().subarray(start, end);
      return isText ? decoder.decode(bytes) : bytes.slice();
    });
  }

  private createFailure(): SqlFailure {
    const { capi } = this.sqlite;
    const isFull = capi.sqlite3_errcode(this.db) === capi.SQLITE_FULL;
    return new SqlFailure(capi.sqlite3_errmsg(this.db), isFull);
  }
}
