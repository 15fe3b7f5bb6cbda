/*
 * Checks that a combined signal keeps its timeout: no variable holds either signal afterwards, and
 * garbage collection runs before the 500 ms are over.
 */
import { expect, test } from 'vitest';
import { anySignal } from './anySignal';
import { collectGarbage } from './testMemory';

test('a timeout among the combined signals still fires after garbage collection', async () => {
  const aborted = new Promise((resolve) => {
    const signal = anySignal(AbortSignal.timeout(500), new AbortController().signal);
    signal.addEventListener('abort', resolve);
  });
  await collectGarbage();
  await expect(aborted).resolves.toBeDefined();
});
