/*
 * Checks that streamed chunks lose no text, and that a stopped answer resumes at a paragraph or
 * code block start.
 */
import { expect, test } from 'vitest';
import { longGuide } from '../../base/texts/practice/guide';
import { getRemainingText, isBetweenParagraphs, splitIntoChunks } from './textChunks';

test.each([
  ['words', 'One  two\n\nthree '],
  ['emoji', '👍👍👍'.repeat(40)],
  ['a hundred thousand brackets', '('.repeat(100_000)],
  ['a long answer', longGuide()],
  ['an empty text', ''],
])('the chunks of %s join to the same text', (_, text) => {
  const pieces = splitIntoChunks(text);
  expect(pieces.join('')).toBe(text);
  // The brackets form 4167 pieces of up to 24 characters, joined by threes into 1389 chunks;
  // paragraph breaks can add more.
  expect(pieces.length).toBeLessThan(2500);
  // A lone half of an emoji would come back from the buffer as a replacement character.
  expect(pieces.every((piece) => piece !== '' && Buffer.from(piece).toString() === piece)).toBe(
    true,
  );
});

test('detects the end of a paragraph, but not inside a code block', () => {
  expect(isBetweenParagraphs('One.\n\n')).toBe(true);
  expect(isBetweenParagraphs('One.')).toBe(false);
  expect(isBetweenParagraphs('```ts\na();\n\n')).toBe(false);
  expect(isBetweenParagraphs('```ts\na();\n```\n\n')).toBe(true);
});

test('a stopped answer continues with the paragraph or code block in which it was stopped', () => {
  const text = 'One.\n\nTwo.\n\n```ts\na();\n\nb();\n```\n\nThree.';
  expect(getRemainingText(text, 2)).toBe(text);
  expect(getRemainingText(text, text.indexOf('wo.'))).toMatch(/^Two/);
  // The break after `a();` follows one fence, an odd count, so the search falls back to the break
  // before the block.
  expect(getRemainingText(text, text.indexOf('b();'))).toMatch(/^```ts/);
  expect(getRemainingText(text, text.length)).toBe('Three.');
});
