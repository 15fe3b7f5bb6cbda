/*
 * Tests which characters turn into visible `[U+XXXX]` marks and which ordinary texts pass
 * unchanged. The first table holds texts where a character must show, the second holds texts in
 * several languages that must come back identical, so a pattern that is too narrow or too wide
 * breaks one of the two. The last test covers the separate marking of further lines.
 */
import { expect, test } from 'vitest';
import { markLineBreaks, showHiddenCharacters } from './showHiddenCharacters';

test.each([
  ['Runs: \u202Eyadnus', 'Runs: [U+202E]yadnus'],
  ['Hello\u200B\u200C', 'Hello[U+200B][U+200C]'],
  ['H\u200Cello', 'H[U+200C]ello'],
  ['Hello\u{E0041}', 'Hello[U+E0041]'],
  ['❤\uFE0F\uFE0F', '❤\uFE0F[U+FE0F]'],
  ['می\u200C\u200Cم', 'می[U+200C][U+200C]م'],
  ['🏴\u{E0067}\u{E0062}', '🏴[U+E0067][U+E0062]'],
  // For a shell, these begin no comment.
  ['a\u00A0# b', 'a[U+00A0]# b'],
  ['\u00AD# b', '[U+00AD]# b'],
  ['\uFE0F# b', '[U+FE0F]# b'],
  ['\u0001# b', '[U+0001]# b'],
  ['\u2800# b', '[U+2800]# b'],
  ['\u3000# b', '[U+3000]# b'],
  ['rm\u00A0-r', 'rm[U+00A0]-r'],
  // Only some programs begin a new line here.
  ['# a\rb\u2028c\fd', '# a[U+000D]\nb[U+2028]\nc[U+000C]\nd'],
])('%j cannot hide a text', (text, shown) => {
  expect(showHiddenCharacters(text)).toBe(shown);
});

test.each([
  '👩‍❤️‍👨 👍🏽 ✈️ ☎\uFE0E 1️⃣ 🏳️‍🌈 🧑🏽‍🚒',
  '🏴\u{E0067}\u{E0062}\u{E0065}\u{E006E}\u{E0067}\u{E007F}',
  'Daten\u00ADschutz',
  'می\u200Cخواهم PDF\u200Cها ۱۰\u200Cساله',
  'क्\u200Dष 2020\u200Cلो',
  'ភាសា\u200Bខ្មែរ',
  'if a:\r\n\tb  # c\r\n',
  'Bonjour\u00A0! «\u00A0Oui\u00A0», 10\u202F000\u00A0€ (50\u00A0%)\u00A0; à\u00A0Paris\u00A0: M.\u00A0Roux',
  '—\u00A0Я в\u00A0доме №\u00A05, т.\u00A0е. у\u00A0А.\u00A0С.\u00A0Пушкина\u00A0— и\u00A0всё',
  '\u3000春が来た。\u3000花が咲く',
  '\u3000\u3000春天来了。',
  'Hi Ann,\n\u00A0\n•\u00A0Tea.\u00A0 5\u202F×\u202F3\u00A0\n',
])('“%s” stays as it is written', (text) => expect(showHiddenCharacters(text)).toBe(text));

// Marking twice must give the same text as marking once, because the pattern also takes in a `│ `
// that already follows the line break.
test('each further line is marked once', () => {
  expect(markLineBreaks(markLineBreaks('# a\r\n    b\n\nc'))).toBe('# a\n│     b\n│ \n│ c');
});
