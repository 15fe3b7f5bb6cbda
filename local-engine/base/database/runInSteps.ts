import { setImmediate as yieldToEventLoop } from 'node:timers/promises';
import type { Database } from './database';

/** How long one step may block the engine. */
const STEP_MS = 25;

/** Returns whether the work is done. */
function runStep(work: Generator<void>): boolean {
  const end = performance.now() + STEP_MS;
  while (performance.now() < end) if (work.next().done) return true;
  return false;
}

/**
 * Runs long database work in small transactions, with other requests served in between. Finished
 * steps stay stored when a later one fails.
 */
export async function runInSteps(db: Database, work: Generator<void>): Promise<void> {
  while (!db.transaction(() => runStep(work))) await yieldToEventLoop();
}

/** Like `runInSteps()`, for work without the database. */
export async function calculateInSteps(work: Generator<void>): Promise<void> {
  while (!runStep(work)) await yieldToEventLoop();
}
