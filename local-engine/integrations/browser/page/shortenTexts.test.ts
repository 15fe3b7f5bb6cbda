/*
 * Joins the shortened texts into one string, so each case checks which words survive a length
 * limit and where an ellipsis marks a gap.
 */
import { expect, test } from 'vitest';
import { joinTexts, PRESSED } from './listTexts';
import { shortenTexts } from './shortenTexts';

/**
 * Without a heading given, no text counts as one, as none here is empty.
 */
const shorten = (texts: string[], maxLength: number, heading = '') =>
  joinTexts(
    shortenTexts(
      texts.map((words) => ({ node: null as unknown as Node, words })),
      maxLength,
      ({ words }) => words === heading,
    ),
  );
/** A text of 120 characters. */
const terms = `${'You agree. '.repeat(10)}Thank you.`;

test('a short place is shown whole', () => {
  expect(shorten(['To', 'Ben', PRESSED, terms], 200)).toBe(`To Ben ${terms}`);
});

// Cut texts need 211 characters with separators and mark; each whole one adds 20, so 240 has room
// for one.
test('of long texts, the first words are shown, and the nearest one is whole if there is room', () => {
  const start = `${'You agree. '.repeat(9)}…`;
  expect(shorten([terms, 'To', 'Ben', terms, PRESSED], 220)).toBe(`${start} To Ben ${start}`);
  expect(shorten([terms, 'To', 'Ben', terms, PRESSED], 240)).toBe(`${start} To Ben ${terms}`);
});

test('a name far from the button stays, and long texts make room for it', () => {
  expect(shorten(['Eve', terms, terms, terms, terms, PRESSED], 300)).toMatch(/^Eve You agree/);
});

// The cut falls after "1 500 000 000", so all trailing number groups go.
test('a number is not cut in two', () => {
  const words = `${'You pay from your household account. '.repeat(2)}The sum is 1 500 000 000 000 000 000 €`;
  expect(shorten([words, PRESSED], 105)).toMatch(/The sum is …$/);
});

// "Eve", "three", "four" and "five" use exactly 20 with separators; "two" would make 24.
test('the texts that stand farthest from the button go first, but no heading', () => {
  const texts = ['Eve', 'one', 'two', 'three', PRESSED, 'four', 'five', 'six'];
  expect(shorten(texts, 20, 'Eve')).toBe('Eve … three four five …');
});
