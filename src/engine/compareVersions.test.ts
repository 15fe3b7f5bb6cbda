/*
 * Checks that parts compare as numbers, missing parts count as zero and non-numeric parts are
 * dropped.
 */
import { expect, it } from 'vitest';
import { compareVersions } from './compareVersions';

it.each([
  ['v1.2', '1.2.0', 0],
  ['1.10', '1.9', 1],
  ['1.x.3', '1.3', 0],
  ['1.4', '1.4.1', -1],
])('compares the versions %s and %s', (a, b, order) => {
  expect(compareVersions(a, b)).toBe(order);
});
