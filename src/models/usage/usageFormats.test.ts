import { expect, it } from 'vitest';
import { costText } from './usageFormats';

it.each([
  ['nobody charges', 0, false, '$0.00'],
  ['the price is known', 1.5, false, '$1.50'],
  ['one of two prices is known', 1.5, true, 'from $1.50'],
  ['no price is known', null, true, '—'],
])('formats the cost when %s', (_case, amount, isUnpriced, text) => {
  expect(costText(amount, isUnpriced)).toBe(text);
});
