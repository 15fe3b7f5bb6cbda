/*
 * Checks that TeX brackets become dollars, both in finished text and in text still being written.
 */
import { expect, test } from 'vitest';
import { readTexMarks } from './texMarks';

test.each([
  ['so \\( x^2 \\) costs $5', 'so $x^2$ costs $5'],
  ['\\[ E = mc^2 \\]', '$$\nE = mc^2\n$$'],
  ['1. a\n   \\[\n   a = b\n   \\]\n2. b', '1. a\n   $$\n   a = b\n   $$\n2. b'],
  ['he \\[sic\\] said\n\\[sic\\]', null],
  ['`\\(x\\)`\n```tex\n\\[ a = b \\]\n```', null],
  ['\\(a', null],
])('reads the formulas of %j', (text, read) => {
  // A null in the table means that the text must come back unchanged.
  expect(readTexMarks(text, false)).toBe(read ?? text);
});

// An open inline formula is held back; an open block already shows.
test.each([
  ['so \\(x^', 'so '],
  ['so\n\\[ a = b', 'so\n$$\na = b'],
  ['```tex\n\\[ a = b', '```tex\n\\[ a = b'],
])('shows no bare marks while %j is written', (text, read) => {
  expect(readTexMarks(text, true)).toBe(read);
});
