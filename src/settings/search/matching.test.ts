/*
 * Checks the text rules of the search: how text is normalized, how a query is carried over to the
 * other alphabet, and which part of a match is shown. `matchesSearch` combines the first two, and
 * the last test covers the highlighting, which has its own query parser.
 */
import { expect, it } from 'vitest';
import { highlightMatches, includesAllWords, parseSearchQuery } from '../../i18n/highlightMatches';
import { matchesSearch, normalizeSearchText, searchVariants } from './matching';

it('ignores case, accents and the dots of ё, but distinguishes й from и', () => {
  for (const [text, folded] of [
    ['  Ёлка — ÉCOLE, №5! ', 'елка ecole 5'],
    ['Мой ЧАЙ', 'мой чай'],
    ['e\u0301 и\u0306', 'e й'],
    ['日本 🍋', ''],
  ]) {
    expect(normalizeSearchText(folded && text ? text : (text ?? ''))).toBe(folded);
  }
});

it('converts a query between the Latin and the Cyrillic alphabet', () => {
  expect(searchVariants('Schuka')).toEqual(['schuka', 'щука']);
  // Variants that come out equal are merged, so a text without letters such as "42" yields one,
  // and a text without letters or digits yields none.
  expect(searchVariants('Юля')).toEqual(['юля', 'yulya']);
  expect(searchVariants('42')).toEqual(['42']);
  expect(searchVariants(' …')).toEqual([]);
});

it.each([
  ['yulya', 'Юля', true],
  ['shkola', 'Новая школа', true],
  ['мира', 'Mira', true],
  ['елкин', 'Счёт от Ёлкина', true],
  ['ёлк', 'елка', true],
  ['КВАР', 'счета за квартиру', true],
  ['мои', 'мой', false],
  ['mira otto', 'Mira', false],
  ['', 'anything', true],
])('the query "%s" matches "%s": %s', (query, text, isFound) => {
  expect(matchesSearch(query, undefined, text)).toBe(isFound);
});

it('matches a query across several fields', () => {
  // The empty field is skipped and the others are joined with a space, so the query can run across
  // their border.
  expect(matchesSearch('mira research', 'Mira', null, 'Research')).toBe(true);
});

it('shows the matching part of a text, and marks only the matches', () => {
  const far = `${'before '.repeat(40)}the kumquat${' after'.repeat(40)}`;
  // Marks the first variant whose words all occur in the text, or nothing if there is none.
  const show = (text: string, query: string) =>
    highlightMatches(
      text,
      parseSearchQuery(query).find((words) => includesAllWords(text, words)) ?? [],
    );
  expect(show(far, 'KUMQ')).toMatch(/^…(before )+the <mark>kumq<\/mark>uat( after)+ a?f?t?e?…$/);
  for (const [text, query, shown] of [
    ['Müller & <Söhne>', 'sohne muller', '<mark>Müller</mark> &amp; &lt;<mark>Söhne</mark>&gt;'],
    ['Привет, Юля', 'yulya', 'Привет, <mark>Юля</mark>'],
    ['## Costs\n\n- **rent** `a_b`', 'rent', 'Costs <mark>rent</mark> a_b'],
    ['| Week | Sum |\n| --- | ---: |\n| 1 | 40 |', 'sum', 'Week · <mark>Sum</mark> 1 · 40'],
    ['nothing here', 'zebra', 'nothing here'],
  ] as const) {
    expect(show(text, query)).toBe(shown);
  }
});
