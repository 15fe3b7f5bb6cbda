/*
 * Runs `plainWords()` on small Markdown messages and compares each result with one exact line, so
 * changed spacing or a leftover table border fails a case too.
 */
import { expect, it } from 'vitest';
import { plainWords } from './plainWords';

it.each([
  ['## Plan\n\n- **Water** the [plants](https://a.example/b)', 'Plan - Water the plants'],
  ['See ![a fern](/f.png) and [this', 'See a fern and this'],
  ['For **Todoist**. Use `x_y`', 'For Todoist. Use x y'],
  ['It says:\n\n```text\nTwo rooms\n```', 'It says: Two rooms'],
  [
    'Two days:\n\n| Day | Rolls |\n| --- | ---: |\n| Monday | 84 |',
    'Two days: Day · Rolls Monday · 84',
  ],
  [' \n ', ''],
])('reads %j as words', (text, words) => {
  expect(plainWords(text)).toBe(words);
});
