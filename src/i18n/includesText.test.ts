/*
 * Checks that a search ignores case, outer spaces and the letter ё, and that a blank term matches.
 */
import { expect, it } from 'vitest';
import { includesText } from './includesText';

it.each([
  ['Отчёт за МАЙ.pdf', ' отчет ', true],
  ['Отчет.pdf', 'ОТЧЁТ', true],
  ['文件.txt', '文件', true],
  ['文件.txt', '图片', false],
  ['anything', '  ', true],
])('searches %j for %j: %s', (text, wanted, isFound) => {
  expect(includesText(text, wanted)).toBe(isFound);
});
