import { expect, test } from 'vitest';
import { showHiddenCharacters } from './showHiddenCharacters';

test.each([
  ['Runs: \u202Eyadnus', 'Runs: [U+202E]yadnus'],
  ['Hello\u200B\u200C', 'Hello[U+200B][U+200C]'],
  ['H\u200Cello', 'H[U+200C]ello'],
  ['Hello\u{E0041}', 'Hello[U+E0041]'],
  ['❤\uFE0F\uFE0F', '❤\uFE0F[U+FE0F]'],
  ['می\u200C\u200Cم', 'می\u200C[U+200C]م'],
  ['🏴\u{E0067}\u{E0062}', '🏴[U+E0067][U+E0062]'],
])('%j cannot hide a text', (text, shown) => {
  expect(showHiddenCharacters(text)).toBe(shown);
});

test.each([
  '👩‍❤️‍👨 👍🏽 ✈️ ☎\uFE0E',
  '🏴\u{E0067}\u{E0062}\u{E0065}\u{E006E}\u{E0067}\u{E007F}',
  'Daten\u00ADschutz',
  'می\u200Cخواهم PDF\u200Cها ۱۰\u200Cساله',
  'क्\u200Dष 2020\u200Cలో',
  'ភាសា\u200Bខ្មែរ',
])('“%s” stays as it is written', (text) => expect(showHiddenCharacters(text)).toBe(text));
