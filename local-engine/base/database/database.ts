import { setTimeout as wait } from 'node:timers/promises';
import Libsql from 'libsql';
import { wellFormedJson } from '../../../src/engine/wellFormedJson';
import type { Refusal } from '../http/refusal';
import { nestedTooDeeply } from '../nesting';
import { runApart } from './runApart';
import { passingTrouble } from './trouble';

export type Value = string | number | null | Uint8Array;

interface Statement {
  /** Takes the values as one list: a single null would be taken for a list of names. */
  all(values: Value[]): unknown[];
  run(values: Value[]): { changes: number };
}

interface Effect {
  run: () => void;
  undo: () => void;
}

export interface Patience {
  /** How long a call waits for another program that writes. Meanwhile the engine does nothing else. */
  lockMs: number;
  /** After how long is tried again what could not be stored. */
  retryMs: number;
}

const usualPatience: Patience = { lockMs: 2000, retryMs: 1000 };

const isJson = (text: string): boolean => {
  try {
    JSON.parse(text);
    return true;
  } catch {
    return false;
  }
};

/** The driver ends the process when SQL reads half a character out of JSON. It mends all other texts
 * by itself. */
function asStored(value: Value): Value {
  const mended = typeof value === 'string' ? wellFormedJson(value) : value;
  return mended !== value && isJson(String(value)) ? mended : value;
}

/** SQL reads no JSON with more levels. A record that has them would end every question that comes upon
 * it, also those of other accounts. */
const LEVELS = 1000;

/** SQLite with prepared statements kept, transactions that may nest, and effects that wait for
 * the commit. A commit is on the disk before it returns. */
export class Database {
  private readonly file: Libsql.Database;
  private readonly statements = new Map<string, Statement>();
  private isOpen = false;
  private isClosed = false;
  private isPatient = true;
  /** What has ended the open transaction before its time. */
  private brokenBy: unknown;
  private effects: Effect[] = [];

  constructor(
    private readonly path: string,
    private readonly patience = usualPatience,
    /** The index of the log needs room on the disk. Whoever reads alone keeps it in memory. */
    private readonly isAlone = false,
  ) {
    this.file = new Libsql(path);
    this.file.pragma(`busy_timeout = ${patience.lockMs}`);
    if (isAlone) this.file.pragma('locking_mode = EXCLUSIVE');
    this.file.pragma('journal_mode = WAL');
    this.file.pragma('synchronous = FULL');
    this.file.pragma('foreign_keys = ON');
    // What is deleted is overwritten.
    this.file.pragma('secure_delete = ON');
  }

  all<Row>(sql: string, ...values: Value[]): Row[] {
    return this.prepare(sql).all(values.map(asStored)) as Row[];
  }

  first<Row>(sql: string, ...values: Value[]): Row | undefined {
    return this.all<Row>(sql, ...values)[0];
  }

  /** Gives the number of changed rows. */
  run(sql: string, ...values: Value[]): number {
    if (/\brecord\b/.test(sql)) for (const value of values) this.needReadable(value);
    const change = () => this.write(() => this.prepare(sql).run(values.map(asStored)).changes);
    // A statement that meets a lock stays open and lets no later transaction end. BEGIN does not.
    return /^\s*(INSERT|UPDATE|DELETE)/.test(sql) ? this.transaction(change) : change();
  }

  exec(sql: string): void {
    this.write(() => this.file.exec(sql));
  }

  /** All or nothing. A transaction inside another one becomes part of it. */
  transaction<Result>(work: () => Result): Result {
    if (this.isOpen) return work();
    this.exec('BEGIN IMMEDIATE');
    this.isOpen = true;
    let result: Result;
    try {
      result = work();
      this.exec('COMMIT');
    } catch (error) {
      if (this.file.inTransaction) this.file.exec('ROLLBACK');
      this.settle('undo');
      throw error;
    }
    this.settle('run');
    return result;
  }

  /** Runs the effect once the changes around it are stored. If they are not, `undo` takes back what
   * was done in memory on their account. */
  afterCommit(run: () => void, undo = () => {}): void {
    if (this.isOpen) this.effects.push({ run, undo });
    else run();
  }

  /** Stores what may also be missing, such as when somebody was last seen. */
  attempt(work: () => void): void {
    try {
      work();
    } catch (error) {
      if (!passingTrouble(error)) throw error;
    }
  }

  /** Does the work at once or, while nothing can be stored, as soon as that is possible again. Is it
   * not before the process ends, the promise stays open. */
  async insist<Result>(
    work: () => Result,
    whenHeld: (trouble: Refusal) => void = () => {},
  ): Promise<Result> {
    while (!this.isClosed) {
      try {
        return work();
      } catch (error) {
        const trouble = passingTrouble(error);
        if (!trouble) throw error;
        whenHeld(trouble);
      }
      await wait(this.patience.retryMs, undefined, { ref: false });
    }
    return new Promise(() => {});
  }

  /** Writes all of it into a new file. */
  async copyTo(path: string): Promise<void> {
    if (this.isAlone) this.run('VACUUM INTO ?', path);
    else await runApart(this.path, [['VACUUM INTO ?', path]]);
  }

  close(): void {
    this.isClosed = true;
    this.file.close();
  }

  private needReadable(value: Value): void {
    const mayNest = typeof value === 'string' && value.length > 2 * LEVELS && /^[[{]/.test(value);
    if (!mayNest || this.first('SELECT 1 WHERE json_valid(?)', value) || !isJson(value)) return;
    throw nestedTooDeeply();
  }

  private prepare(sql: string): Statement {
    let statement = this.statements.get(sql);
    if (!statement) {
      statement = this.file.prepare<[Value[]]>(sql) as Statement;
      this.statements.set(sql, statement);
    }
    return statement;
  }

  private write<Result>(work: () => Result): Result {
    if (this.brokenBy) throw this.brokenBy;
    try {
      const result = work();
      this.waitForOthers(true);
      return result;
    } catch (error) {
      // A full disk takes the whole transaction back. What follows would be stored without it.
      if (this.isOpen && !this.file.inTransaction) this.brokenBy = error;
      // Whoever has held up one call will hold up the next ones too.
      if (passingTrouble(error)?.code === 'data_locked') this.waitForOthers(false);
      throw error;
    }
  }

  private settle(how: keyof Effect): void {
    const effects = this.effects;
    this.effects = [];
    this.isOpen = false;
    this.brokenBy = undefined;
    for (const effect of effects) {
      try {
        effect[how]();
      } catch (error) {
        // What is decided is decided: whoever asked for the changes must hear what became of them.
        console.error(error);
      }
    }
  }

  private waitForOthers(isPatient: boolean): void {
    if (isPatient === this.isPatient) return;
    this.isPatient = isPatient;
    this.file.exec(`PRAGMA busy_timeout = ${isPatient ? this.patience.lockMs : 0}`);
  }
}
