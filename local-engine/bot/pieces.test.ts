/*
 * Checks that cutting a text loses nothing and splits no character, and when an answer may end.
 */
import { expect, test } from 'vitest';
import { cutIntoPieces, isBetweenParagraphs } from './pieces';
import { longGuide } from './samples/guide';

test.each([
  ['words', 'One  two\n\nthree '],
  ['signs of two units', '👍👍👍'.repeat(40)],
  ['a hundred thousand brackets', '('.repeat(100_000)],
  ['a long answer', longGuide()],
  ['nothing', ''],
])('pieces of %s join to the same text', (_, text) => {
  const pieces = cutIntoPieces(text);
  expect(pieces.join('')).toBe(text);
  // For the 100,000 brackets this demands more than 40 characters per piece on average.
  expect(pieces.length).toBeLessThan(2500);
  // Half of a surrogate pair would come back from UTF-8 as a replacement character, so the
  // comparison would fail.
  expect(pieces.every((piece) => piece !== '' && Buffer.from(piece).toString() === piece)).toBe(
    true,
  );
});

test('an answer may end after a paragraph, but not inside a block of code', () => {
  expect(isBetweenParagraphs('One.\n\n')).toBe(true);
  expect(isBetweenParagraphs('One.')).toBe(false);
  expect(isBetweenParagraphs('```ts\na();\n\n')).toBe(false);
  expect(isBetweenParagraphs('```ts\na();\n```\n\n')).toBe(true);
});
