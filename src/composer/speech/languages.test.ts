/*
 * Checks that a chosen language overrides the page's, while "auto" turns en-GB into the listed
 * en-US.
 */
import { expect, test } from 'vitest';
import { dictationLocale } from './languages';

test.each([
  ['auto', 'ru-RU', 'ru-RU'],
  ['auto', 'en-GB', 'en-US'],
  ['et', 'ru-RU', 'et-EE'],
])('maps the language %s on a page in %s to the locale %s', (code, page, locale) => {
  expect(dictationLocale(code, page)).toBe(locale);
});
