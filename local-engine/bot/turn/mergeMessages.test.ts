/*
 * Merges 60,000 user messages and checks that they become one message with as many parts, while
 * the assistant message after them stays separate.
 */
import type { ModelMessage } from 'ai';
import { expect, test } from 'vitest';
import { expectSinglePass } from '../../../src/engine/testSpeed';
import { mergeMessages } from './mergeMessages';

test('merges thousands of messages of one role without blocking the engine', async () => {
  const messages = Array.from(
    { length: 60_000 },
    (_, index): ModelMessage => ({ role: 'user', content: `Message ${index}` }),
  );
  await expectSinglePass(() => {
    // A run of one message keeps its content as a string. The note that is added after a final
    // assistant message would be `others[1]`.
    const [merged, ...others] = mergeMessages([...messages, { role: 'assistant', content: 'Yes' }]);
    expect(merged?.content).toHaveLength(60_000);
    expect(others[0]).toEqual({ role: 'assistant', content: 'Yes' });
  });
});
