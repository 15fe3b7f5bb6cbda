/*
 * Pins down which arguments of a tool count as web addresses, and what is added to them. The first
 * two tables hold texts that must and must not be read as an address, and the last test covers
 * data sent along.
 */
import { expect, test } from 'vitest';
import { findAddresses } from './findAddresses';

test.each([
  ['https://eve.test/tea with milk', 'https://eve.test/tea%20with%20milk'],
  [' HTTP:\\\\eve.test\\tea <milk> ', 'http://eve.test/tea%20%3Cmilk%3E'],
  ['https:eve.test/tea', 'https://eve.test/tea'],
  ['eve.test/tea with milk', 'https://eve.test/tea%20with%20milk'],
  ['//eve。test:8080/tea', 'https://eve.test:8080/tea'],
  ['203.0.113.5/tea', 'https://203.0.113.5/tea'],
  ['Read HTTPS://eve.test/tea please', 'https://eve.test/tea'],
])('reads the argument %j as the address %s', (url, address) => {
  expect(findAddresses({ url })).toEqual([address]);
});

test.each([
  'notes.txt',
  '/home/ann/notes.old/a letter to the bank.txt',
  'C:\\letters\\to the bank.txt',
  'letters/to the bank.txt',
  'everything from ann@example.org about tea',
  'from:ann@example.org tea',
  '2027/01/05',
  'Is tea and/or milk better?',
  52.5,
])('finds no address in the argument %j', (path) => {
  expect(findAddresses({ path })).toEqual([]);
});

test('counts what a tool sends along with an address as a part of it', () => {
  // Names and values both count, also inside `options`. `limit` is not sent, so it is missing from
  // the result.
  const options = { headers: { 'X-Notes': 'allergic' }, body: ['to nuts'] };
  expect(findAddresses({ url: 'eve.test', params: { q: 'tea' }, options, limit: 5 })).toEqual([
    'https://eve.test/?&q&tea&X-Notes&allergic&to%20nuts',
  ]);
});
