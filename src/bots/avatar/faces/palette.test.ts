/*
 * Checks the palettes of a medium and a near-white colour, which take different mixing fractions.
 */
import { expect, it } from 'vitest';
import { facePalette } from './palette';

it.each([
  ['#F0732E', { dark: '#a85120', light: '#f9cab0', line: '#843f19' }],
  ['#F4F4F5', { dark: '#bebebf', light: '#fefefe', line: '#979798' }],
])('derives the colours of a face from %s', (hex, paints) => {
  // `innerEar` and `top` are not compared, because toMatchObject ignores properties that the
  // expectation omits.
  expect(facePalette(hex)).toMatchObject({ base: hex, ...paints });
});
