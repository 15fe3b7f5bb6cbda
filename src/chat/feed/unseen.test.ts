/*
 * Checks the pure functions behind the marker of unseen messages. Each row of the table holds the
 * marker so far, the ids known before, the ids now, whether the reader follows the end, and the
 * expected marker.
 */
import { expect, it } from 'vitest';
import { countFrom, findFirstUnseen } from './unseen';

it.each([
  ['comes while the reader is away', null, ['a', 'b'], ['a', 'b', 'c', 'd'], false, 'c'],
  ['comes while he is at the end', null, ['a', 'b'], ['a', 'b', 'c'], true, null],
  ['is older and was asked for', null, ['c', 'd'], ['a', 'b', 'c', 'd'], false, null],
  ['is the first answer', null, ['own'], ['own', 'a'], false, 'a'],
  ['is there when the thread is read for the first time', null, [], ['a', 'b'], false, null],
  ['comes after another that is unseen', 'c', ['a', 'c'], ['a', 'c', 'd'], false, 'c'],
  ['has gone with its version', 'c', ['a', 'c'], ['a', 'x'], false, null],
  ['takes the place of the last one', null, ['a', 'b'], ['a', 'x'], false, null],
])(
  'finds the first unseen message after a message that %s',
  (_, unseen, known, ids, isFollowing, expected) => {
    // Drops the reader's `own` message, which may be the last known one but must not become the
    // marker.
    const fromBots = ids.filter((id) => id !== 'own');
    expect(findFirstUnseen(unseen, known, { ids, fromBots }, isFollowing)).toBe(expected);
  },
);

it('counts from the first unseen message to the end', () => {
  // `b` has index 1 of 3, so 3 - 1 = 2 includes the marked message itself.
  expect(countFrom(['a', 'b', 'c'], 'b')).toBe(2);
  expect(countFrom(['a', 'b', 'c'], 'x')).toBe(0);
  expect(countFrom(['a', 'b', 'c'], null)).toBe(0);
});
