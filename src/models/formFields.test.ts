/*
 * Checks that commas are read as decimal or thousands separators by position, and that unreadable
 * text gives NaN.
 */
import { expect, it } from 'vitest';
import { parseAmount } from './formFields';

it.each([
  ['0,3', 0.3],
  ['0,125', 0.125],
  ['5,50', 5.5],
  ['1,000', 1000],
  ['12,345,678.9', 12_345_678.9],
  ['1 000,50 $', 1000.5],
  ['$50', 50],
  ['$', Number.NaN],
  ['5 euros', Number.NaN],
  ['1,2,3', Number.NaN],
])('reads the amount "%s" as %f', (text, amount) => {
  // toBe compares with Object.is, so NaN matches NaN.
  expect(parseAmount(text)).toBe(amount);
});
