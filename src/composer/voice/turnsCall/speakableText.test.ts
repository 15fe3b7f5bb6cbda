/*
 * Checks the conversion of Markdown answers to spoken text and both ways of shortening a long one.
 */
import { expect, it } from 'vitest';
import { speakableText } from './speakableText';

/**
 * With 250, the full stop is at index 250, below half of 600, so the cut is at 600. With 450 it is
 * past 300, so the cut follows it.
 */
const sentences = (firstLength: number) => `${'a'.repeat(firstLength)}. ${'b'.repeat(1000)}`;

it.each([
  [
    'Markdown characters are removed',
    '# Hi\n\n- **one** `two`\n```js\nlet a;\n```',
    'Hi - one two',
  ],
  [
    'links are read as their labels',
    '![cat](data:x) [the page](https://a.b/c_(d)) https://a.b/c',
    'the page',
  ],
  ['code blocks are skipped', '```\nonly code\n```', ''],
  [
    'a long text is cut at 600 characters if its last full sentence is short',
    sentences(250),
    sentences(250).slice(0, 600),
  ],
  ['a long text is cut at the end of a sentence', sentences(450), `${'a'.repeat(450)}.`],
])('converts an answer to text for reading aloud: %s', (_name, text, spoken) => {
  expect(speakableText(text)).toBe(spoken);
});
