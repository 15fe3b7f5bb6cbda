import { setImmediate as turnOfOthers } from 'node:timers/promises';
import type { Database } from './database';

/** So long the engine works on one thing before bots and pages have their turn. */
const BUSY_MS = 25;

/** Does long work on the database in small steps. Each is stored when it ends, also when a later one
 * fails. */
export async function inSteps(db: Database, work: Generator<void>): Promise<void> {
  for (let isDone = false; !isDone; ) {
    db.transaction(() => {
      const end = performance.now() + BUSY_MS;
      while (!isDone && performance.now() < end) isDone = work.next().done === true;
    });
    await turnOfOthers();
  }
}
