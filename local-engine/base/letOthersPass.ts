import { setTimeout as wait } from 'node:timers/promises';

/**
 * A pause between two steps of long work, in which others are answered. A single turn of the event
 * loop would be too short, because an answer takes several.
 */
export const letOthersPass = (milliseconds = 5): Promise<void> => wait(milliseconds);

/** Returns a function for long loops. It pauses whenever others have waited for some time. */
export function createPacer(): () => Promise<void> {
  let last = performance.now();
  return async () => {
    if (performance.now() - last < 25) return;
    await letOthersPass();
    last = performance.now();
  };
}
