/*
 * Checks how the marker of unseen messages is found and how the messages from it onwards are
 * counted. Both functions are pure, so plain id lists stand for the feed and no hook is rendered.
 */
import { expect, it } from 'vitest';
import { countFrom, findFirstUnseen } from './useUnseenMessages';

// In the last case the known `b` is gone from the new ids. Nothing then tells which messages are
// newer, so `x` is not marked.
it.each([
  [
    'messages arrive while the user reads earlier ones',
    null,
    ['a', 'b'],
    ['a', 'b', 'c', 'd'],
    false,
    'c',
  ],
  ['a message arrives while the feed is at its end', null, ['a', 'b'], ['a', 'b', 'c'], true, null],
  ['earlier messages are loaded', null, ['c', 'd'], ['a', 'b', 'c', 'd'], false, null],
  ['the first answer arrives', null, ['own'], ['own', 'a'], false, 'a'],
  ['the thread loads for the first time', null, [], ['a', 'b'], false, null],
  ['a message arrives after another unseen one', 'c', ['a', 'c'], ['a', 'c', 'd'], false, 'c'],
  ['the unseen message disappears with its version', 'c', ['a', 'c'], ['a', 'x'], false, null],
  ['a message replaces the last one', null, ['a', 'b'], ['a', 'x'], false, null],
])('finds the first unseen message when %s', (_, unseen, known, ids, isFollowing, expected) => {
  // `own` stays in `ids` as a position to compare with, but cannot be marked.
  const fromBots = ids.filter((id) => id !== 'own');
  expect(findFirstUnseen(unseen, known, { ids, fromBots }, isFollowing)).toBe(expected);
});

it('counts from the first unseen message to the end', () => {
  expect(countFrom(['a', 'b', 'c'], 'b')).toBe(2);
  expect(countFrom(['a', 'b', 'c'], 'x')).toBe(0);
  // Without a marker the count is 0.
  expect(countFrom(['a', 'b', 'c'], null)).toBe(0);
});
