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
