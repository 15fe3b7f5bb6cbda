/*
 * Checks the hints that tell bots of the same name apart, and the names built from them. All cases
 * compare the complete map, so a bot that should get no hint must be missing from it.
 */
import { expect, it } from 'vitest';
import { normalizeLease } from '../../../engine/records/lease';
import { makeBot } from '../testEngine';
import { getDuplicateNameHints, getUniqueBotName } from './duplicateBotNames';

const shared = normalizeLease({ share: {}, sponsor: 'Ben' });
shared.share.sponsor = 'Ben';
const mira = (id: string, description = '', values = {}) =>
  makeBot(id, { name: 'Mira', description, ...values });

// The long description is cut at the last space within 24 characters, after "up,". Equal or empty
// descriptions switch the whole group to numbers, and the first bot then stays without one.
it.each([
  ['none for different names', [mira('a'), makeBot('b', { name: 'Otto' })], {}],
  ['the owner of a shared bot', [mira('a'), mira('b', '', { shared })], { b: 'Ben' }],
  [
    'the start of different descriptions',
    [mira('a', 'Plans dinners'), mira('b', 'Looks things up, compares them')],
    { a: 'Plans dinners', b: 'Looks things up,…' },
  ],
  ['a number for the same description', [mira('a', 'Plans'), mira('b', 'Plans')], { b: '(2)' }],
  ['a number if a description is missing', [mira('a', 'Plans'), mira('b')], { b: '(2)' }],
  [
    'a number if the names differ only in case and spaces',
    [mira('a'), makeBot('b', { name: 'mira ' })],
    { b: '(2)' },
  ],
])('adds a hint to bots with the same name: %s', (_, bots, marks) => {
  expect(Object.fromEntries(getDuplicateNameHints(bots))).toEqual(marks);
});

it('adds a number to a duplicate bot name', () => {
  const bots = [mira('a'), mira('b'), makeBot('c', { name: 'Otto' })];
  // The second Mira is at index 1, which gives (2).
  expect(bots.map((bot) => getUniqueBotName(bot, bots))).toEqual(['Mira', 'Mira (2)', 'Otto']);
});
