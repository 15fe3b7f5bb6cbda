import Libsql from 'libsql';

export type Value = string | number | null | Uint8Array;

interface Statement {
  all(...values: Value[]): unknown[];
  run(...values: Value[]): { changes: number };
}

/** SQLite with prepared statements kept, transactions that may nest, and effects that wait for
 * the commit. A commit is on the disk before it returns. */
export class Database {
  private readonly file: Libsql.Database;
  private readonly statements = new Map<string, Statement>();
  private isOpen = false;
  private effects: (() => void)[] = [];

  constructor(path: string) {
    this.file = new Libsql(path);
    this.file.pragma('journal_mode = WAL');
    this.file.pragma('synchronous = FULL');
    this.file.pragma('foreign_keys = ON');
  }

  all<Row>(sql: string, ...values: Value[]): Row[] {
    return this.prepare(sql).all(...values) as Row[];
  }

  first<Row>(sql: string, ...values: Value[]): Row | undefined {
    return this.all<Row>(sql, ...values)[0];
  }

  /** Gives the number of changed rows. */
  run(sql: string, ...values: Value[]): number {
    return this.prepare(sql).run(...values).changes;
  }

  exec(sql: string): void {
    this.file.exec(sql);
  }

  /** All or nothing. A transaction inside another one becomes part of it. */
  transaction<Result>(work: () => Result): Result {
    if (this.isOpen) return work();
    this.file.exec('BEGIN IMMEDIATE');
    this.isOpen = true;
    let result: Result;
    try {
      result = work();
      this.file.exec('COMMIT');
    } catch (error) {
      this.effects = [];
      this.file.exec('ROLLBACK');
      throw error;
    } finally {
      this.isOpen = false;
    }
    const effects = this.effects;
    this.effects = [];
    for (const effect of effects) effect();
    return result;
  }

  /** Runs the effect once the changes around it are stored, or never if they are not. */
  afterCommit(effect: () => void): void {
    if (this.isOpen) this.effects.push(effect);
    else effect();
  }

  close(): void {
    this.file.close();
  }

  private prepare(sql: string): Statement {
    let statement = this.statements.get(sql);
    if (!statement) {
      statement = this.file.prepare(sql);
      this.statements.set(sql, statement);
    }
    return statement;
  }
}
