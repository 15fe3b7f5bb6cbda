import { setImmediate as yieldToEventLoop } from 'node:timers/promises';
import type { Database } from './database';

/** How long one step may block the engine. */
const STEP_MS = 25;

/**
 * Runs long database work in small transactions, with other requests served in between. Finished
 * steps stay stored when a later one fails.
 */
export async function runInSteps(db: Database, work: Generator<void>): Promise<void> {
  for (let isDone = false; !isDone; ) {
    db.transaction(() => {
      const end = performance.now() + STEP_MS;
      while (!isDone && performance.now() < end) isDone = work.next().done === true;
    });
    await yieldToEventLoop();
  }
}
