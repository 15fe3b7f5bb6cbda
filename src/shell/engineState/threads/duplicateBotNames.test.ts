import { expect, it } from 'vitest';
import { normalizeLease } from '../../../engine/records/lease';
import { makeBot } from '../testEngine';
import { getDuplicateNameHints, getUniqueBotName } from './duplicateBotNames';

const shared = normalizeLease({ share: {}, sponsor: 'Ben' });
shared.share.sponsor = 'Ben';
const mira = (id: string, description = '', values = {}) =>
  makeBot(id, { name: 'Mira', description, ...values });

it.each([
  ['names of their own', [mira('a'), makeBot('b', { name: 'Otto' })], {}],
  ['one of them lent', [mira('a'), mira('b', '', { shared })], { b: 'Ben' }],
  [
    'different tasks',
    [mira('a', 'Plans dinners'), mira('b', 'Looks things up, compares them')],
    { a: 'Plans dinners', b: 'Looks things up,…' },
  ],
  ['the same template', [mira('a', 'Plans'), mira('b', 'Plans')], { b: '(2)' }],
  ['tasks that begin alike or are missing', [mira('a', 'Plans'), mira('b')], { b: '(2)' }],
  ['capitals only', [mira('a'), makeBot('b', { name: 'mira ' })], { b: '(2)' }],
])('distinguishes bots with the same name: %s', (_, bots, marks) => {
  expect(Object.fromEntries(getDuplicateNameHints(bots))).toEqual(marks);
});

it('adds a number to a duplicate bot name', () => {
  const bots = [mira('a'), mira('b'), makeBot('c', { name: 'Otto' })];
  expect(bots.map((bot) => getUniqueBotName(bot, bots))).toEqual(['Mira', 'Mira (2)', 'Otto']);
});
