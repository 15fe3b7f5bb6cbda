/*
 * Checks that other work gets its turn while a model's answer is read: a timer counts its ticks
 * during a stream whose whole body is available from the start.
 */
import { streamText } from 'ai';
import { expect, test } from 'vitest';
import { createModel } from './modelServer';

const formatEvent = (delta: object, finish_reason?: string) =>
  `data: ${JSON.stringify({ id: 'a', model: 'a', choices: [{ index: 0, delta, finish_reason }] })}\n\n`;
const call = { id: 'a', type: 'function', function: { name: 'read', arguments: '{}' } };

test.each([
  ['many small pieces of text', formatEvent({ content: 'a' }).repeat(20_000)],
  ['a piece full of reasoning', formatEvent({ content: '<think>a</think>b'.repeat(10_000) })],
  [
    'thousands of tool calls at once',
    formatEvent({ tool_calls: Array.from({ length: 5000 }, (_, index) => ({ index, ...call })) }),
  ],
])('others are answered while a model sends %s', async (_, answer) => {
  // The body is one finished string, so no wait for the network can give the timer its turns.
  const fetch = async () =>
    new Response(answer + formatEvent({}, 'stop'), {
      headers: { 'content-type': 'text/event-stream' },
    });
  const model = createModel({ url: 'http://localhost/v1', fetch }, 'a', 1000);
  let others = 0;
  const timer = setInterval(() => {
    others += 1;
  }, 1);
  let parts = 0;
  for await (const _part of streamText({ model, prompt: 'Hello' }).fullStream) parts += 1;
  clearInterval(timer);
  expect(parts).toBeGreaterThan(5000);
  // The timer fires only when the reading loop returns to the event loop. Without pauses, this
  // count would stay near zero.
  expect(others).toBeGreaterThan(5);
});
