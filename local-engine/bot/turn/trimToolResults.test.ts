/*
 * Checks that trimming leaves small histories unchanged, and that large ones shrink without losing
 * the question, the newest result or the pairing of calls with results.
 */
import type { ModelMessage } from 'ai';
import { expect, test } from 'vitest';
import { countTokens } from './tokens';
import { trimToolResults } from './trimToolResults';

const step = (toolCallId: string, value: string): ModelMessage[] => [
  { role: 'assistant', content: [{ type: 'tool-call', toolCallId, toolName: 'look', input: {} }] },
  {
    role: 'tool',
    content: [
      { type: 'tool-result', toolCallId, toolName: 'look', output: { type: 'text', value } },
    ],
  },
];
const question: ModelMessage = { role: 'user', content: 'What is there?' };
const sizeOf = (messages: ModelMessage[]) => countTokens(JSON.stringify(messages));

test('does not change results that fit', () => {
  const messages = [question, ...step('1', 'A tree.'), ...step('2', 'A house.')];
  expect(trimToolResults(messages, 10_000)).toEqual(messages);
  expect(trimToolResults(messages, Number.POSITIVE_INFINITY)).toEqual(messages);
});

test.each([
  ['a few long results', 5, 40_000],
  ['many short results', 400, 300],
  ['many long results in another script', 60, 9000],
])(
  'trims %s to the limit, keeps the newest and removes calls only with their results',
  (_, count, size) => {
    // A run of one Latin letter counts 1 + n / 10 tokens, so 40,000 give 4001, and 9000 of the
    // other letter give about 2970. Both exceed the share of one result, 8000 * 0.7 / 2 = 2800,
    // and are cut.
    const letter = count === 60 ? 'ж' : 'a';
    const steps = Array.from({ length: count }, (_, index) =>
      step(String(index), `${letter.repeat(size)} end of ${index}`),
    );
    const kept = trimToolResults([question, ...steps.flat()], 8000);
    // The JSON keys and quotes count here too, so the bound is above 8000.
    expect(sizeOf(kept)).toBeLessThan(12_000);
    expect(kept[0]).toEqual(question);
    // The marker ends the text, and cutting the middle keeps the end.
    expect(JSON.stringify(kept.at(-1))).toContain(`end of ${count - 1}`);
    const ids = (role: string) =>
      kept.flatMap((message) =>
        message.role === role && Array.isArray(message.content)
          ? message.content.map((part) => 'toolCallId' in part && part.toolCallId)
          : [],
      );
    expect(ids('assistant')).toEqual(ids('tool'));
  },
);
