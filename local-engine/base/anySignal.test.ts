import { expect, test } from 'vitest';
import { anySignal } from './anySignal';
import { collectGarbage } from './testMemory';

test('a time limit among the signals holds, also after the memory was cleaned up', async () => {
  const whenOver = new Promise((resolve) => {
    const signal = anySignal(AbortSignal.timeout(500), new AbortController().signal);
    signal.addEventListener('abort', resolve);
  });
  await collectGarbage();
  await expect(whenOver).resolves.toBeDefined();
});
