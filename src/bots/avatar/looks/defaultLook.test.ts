/*
 * Fixes the default looks of known seeds and the roles that faces share, so that a change to
 * either shows up.
 */
import { expect, it } from 'vitest';
import { roleForFace } from './catalogue';
import { defaultMascotLook } from './defaultLook';

it.each([
  ['abc', undefined, { face: 'pig', color: 'white' }],
  ['abc', 'coral', { face: 'pig', color: 'orange' }],
  ['abc', 'chrome', { face: 'pig', color: 'gray' }],
  ['abc', 'ultraviolet', { face: 'pig', color: 'white' }],
  ['', undefined, defaultMascotLook('tolva')],
])('selects the default look for the seed "%s" with the colour %s', (seed, color, look) => {
  // For `abc`, the unknown `ultraviolet` gives the seed's white, just as no colour does.
  expect(defaultMascotLook(seed, color)).toEqual(look);
});

it('repeats the roles from the thirteenth face on', () => {
  expect([roleForFace('lion'), roleForFace('penguin'), roleForFace('dragon')]).toEqual([
    'ceo-strategist',
    'digital-twin',
    'ceo-strategist',
  ]);
});
