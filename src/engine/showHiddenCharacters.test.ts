import { expect, test } from 'vitest';
import { showHiddenCharacters } from './showHiddenCharacters';

test.each([
  ['Runs: \u202Eyadnus', 'Runs: [U+202E]yadnus'],
  ['Hello\u200B\u200C', 'Hello[U+200B][U+200C]'],
  ['H\u200Cello', 'H[U+200C]ello'],
  ['Hello\u{E0041}', 'Hello[U+E0041]'],
  ['❤\uFE0F\uFE0F', '❤\uFE0F[U+FE0F]'],
])('%j cannot hide a text', (text, shown) => {
  expect(showHiddenCharacters(text)).toBe(shown);
});

test.each(['👩‍❤️‍👨 👍🏽 ✈️', 'Daten\u00ADschutz', 'می\u200Cخواهم', 'क्\u200Dष'])(
  '“%s” stays as it is written',
  (text) => expect(showHiddenCharacters(text)).toBe(text),
);
