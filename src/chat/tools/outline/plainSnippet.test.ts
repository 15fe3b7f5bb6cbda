/*
 * Runs pairs of Markdown input and expected line through plainSnippet with its default limit, and
 * checks the length of each result too.
 */
import { expect, it } from 'vitest';
import { plainSnippet } from './plainSnippet';

it.each([
  [
    'Please summarise the quarterly report and list the three biggest risks for next year',
    'Please summarise the quarterly report and list the…',
  ],
  [
    '## Plan\n- **Check** the `deploy` logs, see [runbook](https://example.com/r)',
    'Plan Check the deploy logs, see runbook',
  ],
  ['x'.repeat(90), `${'x'.repeat(54)}…`],
  [
    'To pack:\n- [ ] Passport\n- [x] Hat\n1. [X] Map, see [1]',
    'To pack: Passport Hat 1. Map, see [1]',
  ],
  ['What is in this?\n\n⟦📎 offer.txt⟧', 'What is in this? offer.txt'],
  ['```js\nconst a = 1;\n```', ''],
  ['![a cat](cat.png)', ''],
  [
    'Two days:\n\n| Day | Rolls |\n| --- | ---: |\n| Monday | 84 |',
    'Two days: Day · Rolls Monday · 84',
  ],
  [`${'word '.repeat(10)}—  ${'y'.repeat(30)}`, `${'word '.repeat(10).trim()}…`],
])('shortens "%s" to one line of plain text', (text, line) => {
  // In the last row the cut leaves ten words and a dash. The dash is stripped as trailing
  // punctuation, so the ellipsis directly follows the last word.
  expect(plainSnippet(text)).toBe(line);
  expect(plainSnippet(text).length).toBeLessThanOrEqual(55);
});
