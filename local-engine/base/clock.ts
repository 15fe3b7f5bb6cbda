import type { Database } from './database/database';

/**
 * The engine's time. Tests can move it forward. The offset is stored, so that a restart never
 * makes a later message carry an earlier time.
 */
export class Clock {
  private offset: number;

  constructor(private readonly db: Database) {
    const row = db.first<{ value: string }>("SELECT value FROM meta WHERE key = 'clockLead'");
    this.offset = Number(row?.value ?? 0);
  }

  now(): number {
    return Date.now() + this.offset;
  }

  advance(ms: number): void {
    this.offset += ms;
    this.db.run(
      "INSERT INTO meta (key, value) VALUES ('clockLead', ?) ON CONFLICT (key) DO UPDATE SET value = excluded.value",
      String(this.offset),
    );
  }
}
