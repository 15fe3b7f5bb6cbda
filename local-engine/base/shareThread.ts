import { setImmediate as yieldToEventLoop } from 'node:timers/promises';

let last: Promise<void> = Promise.resolve();

/**
 * Resolves for one caller at a time, and serves waiting requests in between. Await it before work
 * that occupies the thread for some milliseconds and that many people may start in the same
 * moment.
 */
export function shareThread(): Promise<void> {
  last = last.then(() => yieldToEventLoop());
  return last;
}
