/*
 * Checks the conversion of Markdown to spoken text with pairs of input and expected output,
 * including an unfinished code block and symbols that are not markup.
 */
import { expect, test } from 'vitest';
import { toSpokenText } from './spokenText';

test.each([
  ['# Plan\n\n**Rain** and *wind* today.', 'Plan\nRain and wind today.'],
  ['Run this:\n```sh\nrm -rf /\n```\nThen wait.', 'Run this:\nThen wait.'],
  ['Look:\n```js\nan unfinished block', 'Look:'],
  ['See [the map](https://a.example/x) or https://b.example/y now', 'See the map or now'],
  ['- [x] milk\n- bread\n\n> said Ada', 'milk\nbread\nsaid Ada'],
  ['| Day | Rain |\n|---|---:|\n| Mon | 3 |', 'Day Rain\nMon 3'],
  ['snake_case and 2 * 3 * 4 stay', 'snake_case and 2 * 3 * 4 stay'],
])('converts Markdown to text for reading aloud: %j', (markdown, spoken) => {
  expect(toSpokenText(markdown)).toBe(spoken);
});

test('shortens a long text at the end of a sentence', () => {
  // The text has 14,000 characters. The first 4,000 hold 285 whole sentences of 14 characters, so
  // 3,989 remain after the last space is dropped.
  const spoken = toSpokenText('One sentence. '.repeat(1000));
  expect(spoken.length).toBeGreaterThan(3900);
  expect(spoken.endsWith('sentence.')).toBe(true);
});
