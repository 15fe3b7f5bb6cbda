/*
 * Runs `toPlainText()` on small messages, each with the exact line expected from it, covering
 * Markdown, tables, HTML, file markers and escaped characters.
 */
import { expect, it } from 'vitest';
import { toPlainText } from './plainText';

// The escapes need the most care: `\*Eve\*` keeps its asterisks, while `\[x](y)` is still read as
// a link and leaves `x`. In `3 <4` no letter follows the bracket, so it is not taken for a tag.
it.each([
  ['## Plan\n\n- **Water** the [plants](https://a.example/b)', 'Plan - Water the plants'],
  ['See ![a fern](/f.png) and [this', 'See a fern and this'],
  ['For **Todoist**. Use `x_y`', 'For Todoist. Use x_y'],
  ['_Here_ is my_plan_2.pdf, __at last__', 'Here is my_plan_2.pdf, at last'],
  ['It says:\n\n```text\nTwo rooms\n```', 'It says: Two rooms'],
  [
    'Two days:\n\n| Day | Rolls |\n| --- | ---: |\n| Monday | 84 |',
    'Two days: Day · Rolls Monday · 84',
  ],
  ['Plant | Water\n--- | ---\nFern | daily', 'Plant · Water Fern · daily'],
  [
    '<!doctype html>\n<html><style>p { color: red }</style><body class="a">\n<p>Two <b>rooms</b>',
    'Two rooms',
  ],
  ['What is in this?\n\n⟦📎 offer.txt⟧', 'What is in this? offer.txt'],
  [
    '**\\*Eve\\* \\[x](y)** asks: \\<b\\>, https:\ufeff//a.example',
    '*Eve* x asks: <b>, https://a.example',
  ],
  ['<script>run()', ''],
  ['1 < 2, and 3 <4', '1 < 2, and 3 <4'],
  [' \n ', ''],
])('converts %j to plain text', (text, words) => {
  expect(toPlainText(text)).toBe(words);
});
