/*
 * Checks that a cost of 0 is shown as a price, and that only null gives a dash.
 */
import { expect, it } from 'vitest';
import { costText } from './usageFormats';

it.each([
  ['the usage is free', 0, false, '$0.00'],
  ['the price is known', 1.5, false, '$1.50'],
  ['only some prices are known', 1.5, true, 'from $1.50'],
  ['no price is known', null, true, '—'],
])('formats the cost when %s', (_case, amount, isUnpriced, text) => {
  expect(costText(amount, isUnpriced)).toBe(text);
});
