import type { ModelMessage } from 'ai';
import { expect, test } from 'vitest';
import { mergeMessages } from './mergeMessages';

test('merges thousands of messages of one role without blocking the engine', () => {
  const messages = Array.from(
    { length: 30_000 },
    (_, index): ModelMessage => ({ role: 'user', content: `Message ${index}` }),
  );
  const start = performance.now();
  const [merged, ...others] = mergeMessages([...messages, { role: 'assistant', content: 'Yes' }]);
  expect(performance.now() - start).toBeLessThan(1000);
  expect(merged?.content).toHaveLength(30_000);
  expect(others[0]).toEqual({ role: 'assistant', content: 'Yes' });
});
