import type { Database } from './database/database';

/** The engine's time. Tests move it forward; it keeps its lead over a restart, so that a later
 * message never carries an earlier time. */
export class Clock {
  private lead: number;

  constructor(private readonly db: Database) {
    const row = db.first<{ value: string }>("SELECT value FROM meta WHERE key = 'clockLead'");
    this.lead = Number(row?.value ?? 0);
  }

  now(): number {
    return Date.now() + this.lead;
  }

  advance(ms: number): void {
    this.lead += ms;
    this.db.run(
      "INSERT INTO meta (key, value) VALUES ('clockLead', ?) ON CONFLICT (key) DO UPDATE SET value = excluded.value",
      String(this.lead),
    );
  }
}
