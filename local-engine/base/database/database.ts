import { setTimeout as wait } from 'node:timers/promises';
import Libsql from 'libsql';
import { wellFormedJson } from '../../../src/engine/wellFormedJson';
import type { ApiError } from '../http/apiError';
import { createNestingError } from '../nesting';
import { asTemporaryError } from './databaseErrors';
import { runInWorker } from './runInWorker';

export type Value = string | number | null | Uint8Array;

interface Statement {
  /**
   * Takes the values as one array: the driver treats a single null as an object of named
   * parameters.
   */
  all(values: Value[]): unknown[];
  run(values: Value[]): { changes: number };
}

interface CommitHook {
  run: () => void;
  undo: () => void;
}

export interface DatabaseTimeouts {
  /** How long a statement waits for a lock of another program. The engine is blocked meanwhile. */
  lockMs: number;
  /** The delay between two attempts of `retryUntilStored()`. */
  retryMs: number;
}

const defaultTimeouts: DatabaseTimeouts = { lockMs: 2000, retryMs: 1000 };

const isJson = (text: string): boolean => {
  try {
    JSON.parse(text);
    return true;
  } catch {
    return false;
  }
};

/**
 * The driver crashes the process when it gets a boolean, or when SQL reads half a surrogate pair from
 * JSON. It repairs all other texts itself.
 */
function toSafeValue(value: Value | boolean): Value {
  if (typeof value === 'boolean') throw new TypeError('SQLite has no booleans.');
  const repaired = typeof value === 'string' ? wellFormedJson(value) : value;
  return repaired !== value && isJson(String(value)) ? repaired : value;
}

/**
 * SQLite cannot read JSON that is nested more deeply. Every query that meets such a record fails,
 * including queries of other accounts.
 */
const MAX_JSON_DEPTH = 1000;

/**
 * An SQLite database with cached statements, nested transactions and hooks that run after the
 * commit. A commit is on the disk before the call returns.
 */
export class Database {
  private readonly connection: Libsql.Database;
  private readonly statements = new Map<string, Statement>();
  private isOpen = false;
  private isClosed = false;
  private waitsForLocks = true;
  /** The error that ended the open transaction early. */
  private transactionError: unknown;
  private commitHooks: CommitHook[] = [];

  constructor(
    private readonly path: string,
    private readonly timeouts = defaultTimeouts,
    /**
     * Set if no other connection may open the file. The index of the write-ahead log then lives
     * in memory and needs no space on the disk.
     */
    private isExclusive = false,
  ) {
    this.connection = new Libsql(path);
    this.connection.pragma(`busy_timeout = ${timeouts.lockMs}`);
    if (isExclusive) this.connection.pragma('locking_mode = EXCLUSIVE');
    this.connection.pragma('journal_mode = WAL');
    this.connection.pragma('synchronous = FULL');
    this.connection.pragma('foreign_keys = ON');
    // Makes SQLite overwrite deleted content, so that it cannot be recovered from the file.
    this.connection.pragma('secure_delete = ON');
  }

  all<Row>(sql: string, ...values: Value[]): Row[] {
    return this.prepare(sql).all(values.map(toSafeValue)) as Row[];
  }

  first<Row>(sql: string, ...values: Value[]): Row | undefined {
    return this.all<Row>(sql, ...values)[0];
  }

  /** Runs a statement that changes data. Returns the number of changed rows. */
  run(sql: string, ...values: Value[]): number {
    if (/\brecord\b/.test(sql)) for (const value of values) this.requireReadableJson(value);
    const change = () => this.write(() => this.prepare(sql).run(values.map(toSafeValue)).changes);
    // Outside a transaction, a write that meets a lock leaves its statement open and blocks all
    // later commits. BEGIN does not.
    return /^\s*(INSERT|UPDATE|DELETE)/.test(sql) ? this.transaction(change) : change();
  }

  exec(sql: string): void {
    this.write(() => this.connection.exec(sql));
  }

  /**
   * Runs `work` in a transaction, which stores all of its changes or none. A transaction inside
   * another one becomes part of it.
   */
  transaction<Result>(work: () => Result): Result {
    if (this.isOpen) return work();
    this.exec('BEGIN IMMEDIATE');
    this.isOpen = true;
    let result: Result;
    try {
      result = work();
      this.exec('COMMIT');
    } catch (error) {
      if (this.connection.inTransaction) this.connection.exec('ROLLBACK');
      this.finishTransaction('undo');
      throw error;
    }
    this.finishTransaction('run');
    return result;
  }

  /**
   * Calls `run` after the surrounding transaction is committed. After a rollback `undo` reverts
   * the changes in memory instead.
   */
  afterCommit(run: () => void, undo = () => {}): void {
    if (this.isOpen) this.commitHooks.push({ run, undo });
    else run();
  }

  /**
   * Runs a write that may be lost, such as the time of the last visit: a full disk or a locked
   * database is ignored.
   */
  attempt(work: () => void): void {
    try {
      work();
    } catch (error) {
      if (!asTemporaryError(error)) throw error;
    }
  }

  /**
   * Runs the work, and retries it while the disk is full or the database is locked. If the engine
   * closes first, the promise never settles.
   */
  async retryUntilStored<Result>(
    work: () => Result,
    onRetry: (trouble: ApiError) => void = () => {},
  ): Promise<Result> {
    while (!this.isClosed) {
      try {
        return work();
      } catch (error) {
        const trouble = asTemporaryError(error);
        if (!trouble) throw error;
        onRetry(trouble);
      }
      await wait(this.timeouts.retryMs, undefined, { ref: false });
    }
    return new Promise(() => {});
  }

  /** Copies the whole database into a new file. */
  async copyTo(path: string): Promise<void> {
    if (this.isExclusive) this.run('VACUUM INTO ?', path);
    else await runInWorker(this.path, [['VACUUM INTO ?', path]]);
  }

  /** Lets other connections open the file too. */
  letOthersIn(): void {
    // SQLite cannot do that while it uses the write-ahead log.
    for (const change of ['journal_mode = DELETE', 'locking_mode = NORMAL', 'journal_mode = WAL']) {
      this.connection.pragma(change);
    }
    this.isExclusive = false;
  }

  close(): void {
    this.isClosed = true;
    this.connection.close();
  }

  private requireReadableJson(value: Value): void {
    const mayNest =
      typeof value === 'string' && value.length > 2 * MAX_JSON_DEPTH && /^[[{]/.test(value);
    if (!mayNest || this.first('SELECT 1 WHERE json_valid(?)', value) || !isJson(value)) return;
    throw createNestingError();
  }

  private prepare(sql: string): Statement {
    let statement = this.statements.get(sql);
    if (!statement) {
      statement = this.connection.prepare<[Value[]]>(sql) as Statement;
      this.statements.set(sql, statement);
    }
    return statement;
  }

  private write<Result>(work: () => Result): Result {
    if (this.transactionError) throw this.transactionError;
    try {
      const result = work();
      this.setLockTimeout(true);
      return result;
    } catch (error) {
      // SQLite rolls back the whole transaction when the disk is full. Later statements of it
      // would be stored on their own.
      if (this.isOpen && !this.connection.inTransaction) this.transactionError = error;
      // After one timeout, the next statements would wait just as long for the lock. They fail at
      // once until a write succeeds again.
      if (asTemporaryError(error)?.code === 'data_locked') this.setLockTimeout(false);
      throw error;
    }
  }

  private finishTransaction(how: keyof CommitHook): void {
    const effects = this.commitHooks;
    this.commitHooks = [];
    this.isOpen = false;
    this.transactionError = undefined;
    for (const effect of effects) {
      try {
        effect[how]();
      } catch (error) {
        // The transaction is finished, so its caller must get the result and not the error of a
        // hook.
        console.error(error);
      }
    }
  }

  private setLockTimeout(isPatient: boolean): void {
    if (isPatient === this.waitsForLocks) return;
    this.waitsForLocks = isPatient;
    this.connection.exec(`PRAGMA busy_timeout = ${isPatient ? this.timeouts.lockMs : 0}`);
  }
}
