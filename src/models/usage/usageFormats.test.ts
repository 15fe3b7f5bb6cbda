import { expect, it } from 'vitest';
import { costText } from './usageFormats';

it.each([
  ['nothing was asked', null, { turns: 0, isUnpriced: false }, '$0.00'],
  ['nobody charges', 0, { turns: 3, isUnpriced: false }, '$0.00'],
  ['the price is known', 1.5, { turns: 3, isUnpriced: false }, '$1.50'],
  ['one of two prices is known', 1.5, { turns: 3, isUnpriced: true }, 'from $1.50'],
  ['no price is known', null, { turns: 3, isUnpriced: true }, 'Price unknown'],
])('where %s, the cost reads so', (_case, amount, spent, text) => {
  expect(costText(amount, spent)).toBe(text);
});
