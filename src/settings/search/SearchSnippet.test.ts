/*
 * Checks that `getMarkedTexts` joins adjacent matches, adds the first one alone, decodes entities
 * and ignores unmarked text.
 */
import { expect, it } from 'vitest';
import { getMarkedTexts } from './SearchSnippet';

it.each([
  ['…a <mark>black</mark> <mark>tea</mark> or <mark>tea</mark>', ['black tea', 'black']],
  ['<mark>R&amp;D</mark> costs', ['R&D']],
  ['nothing marked', []],
])('extracts from the snippet "%s" the words %j to find in the chat', (piece, words) => {
  expect(getMarkedTexts(piece)).toEqual(words);
});
