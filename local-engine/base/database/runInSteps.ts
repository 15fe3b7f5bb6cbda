import { letOthersPass } from '../letOthersPass';
import type { Database } from './database';

/** How long one step may block the engine. */
const STEP_MS = 25;

/** Returns the last value of the work, which can be done by then. */
function runStep<Result>(work: Generator<void, Result>): IteratorResult<void, Result> {
  const end = performance.now() + STEP_MS;
  for (;;) {
    const last = work.next();
    if (last.done || performance.now() >= end) return last;
  }
}

/**
 * Runs long database work in small transactions, with other requests served in between. Finished
 * steps stay stored when a later one fails.
 */
export async function runInSteps(db: Database, work: Generator<void>): Promise<void> {
  while (!db.transaction(() => runStep(work)).done) await letOthersPass();
}

/** Like `runInSteps()`, for work without the database. Returns its result. */
export async function calculateInSteps<Result>(work: Generator<void, Result>): Promise<Result> {
  for (;;) {
    const { done, value } = runStep(work);
    if (done) return value;
    await letOthersPass();
  }
}
