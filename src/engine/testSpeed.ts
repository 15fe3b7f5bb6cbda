import { expect } from 'vitest';

/**
 * Checks that long input is not searched again for each of its items. That would take more than a
 * minute with the input of these tests, and a single pass takes a fraction of a second.
 */
export async function expectSinglePass(work: () => unknown): Promise<void> {
  const start = performance.now();
  await work();
  expect(performance.now() - start).toBeLessThan(30_000);
}

/**
 * Checks that others are answered while long work runs. Other programs can take the processor away
 * for a moment, so the work is tried again before the test fails.
 */
export async function expectOthersAnswered(work: () => Promise<unknown>, tries = 3): Promise<void> {
  const start = performance.now();
  let [last, longest] = [start, 0];
  const update = () => {
    const now = performance.now();
    [longest, last] = [Math.max(longest, now - last), now];
  };
  const timer = setInterval(update, 1);
  await work();
  clearInterval(timer);
  update();
  const limit = Math.max(500, (last - start) / 2);
  if (longest >= limit && tries > 1) return expectOthersAnswered(work, tries - 1);
  expect(longest).toBeLessThan(limit);
}
