/*
 * Checks where `splitOpenFormula` cuts a streamed text: an open inline formula is hidden, a
 * display formula comes back closed, and code blocks and prices stay text.
 */
import { expect, it } from 'vitest';
import { splitOpenFormula } from './splitOpenFormula';

it.each([
  ['so \\(x^', 'so ', ''],
  ['so $x^2 + y', 'so ', ''],
  ['so\n\\[ a = b', 'so\n', '\\[ a = b\n\\]'],
  ['1. so\n   $$\n   a', '1. so\n   ', '$$\n   a\n$$'],
  ['$$\nx^2\n$', '', '$$\nx^2\n$$'],
  ['```tex\n\\[ a = b', '```tex\n\\[ a = b', ''],
  ['$$ – cheap', '$$ – cheap', ''],
  ['for $5 and a^2', 'for $5 and a^2', ''],
])('separates the unfinished formula from the text in %j', (text, words, formula) => {
  expect(splitOpenFormula(text)).toEqual({ words, formula });
});
