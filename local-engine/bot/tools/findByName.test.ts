/*
 * Checks how loosely a person may name an item, and that a doubtful name ends in an error listing
 * the choices.
 */
import { expect, test } from 'vitest';
import { findOneByName, type Named } from './findByName';

const routines: Named[] = [
  { name: 'Check the open orders', about: 'Tell me which of them are late' },
  { name: 'Orders' },
  { name: 'Morning news', about: 'Read the papers' },
  { name: 'Сводка по открытым заказам' },
  { name: 'Evening news' },
];
const find = (words: string) => findOneByName(routines, words, (one) => one).name;

// The stages show here: "ORDERS" matches one name exactly, so the longer name with "orders"
// doesn't compete. "paper" is found in a description alone, and "the routine" consists of stop
// words.
test.each([
  ['about the open orders', 'Check the open orders'],
  ['open order', 'Check the open orders'],
  ['late orders', 'Check the open orders'],
  ['ORDERS', 'Orders'],
  ['the morning one', 'Morning news'],
  ['morning', 'Morning news'],
  ['paper', 'Morning news'],
  ['про открытые заказы', 'Сводка по открытым заказам'],
  ['news', null],
  ['opera', null],
  ['the routine', null],
  ['', null],
])('resolves “%s” to %j', (words, name) => {
  // With several matches the error lists those, with none it lists all items. "Morning news" is in
  // both lists.
  if (name) expect(find(words)).toBe(name);
  else expect(() => find(words)).toThrow(/There are: .*"Morning news"/);
});

test('the error for an ambiguous name lists only the possible matches', () => {
  expect(() => find('news')).toThrow(
    expect.objectContaining({ names: ['Morning news', 'Evening news'] }),
  );
  expect(() => findOneByName([], 'news', () => ({ name: '' }))).toThrow('There is none yet.');
});
