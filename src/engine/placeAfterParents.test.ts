/*
 * Checks the order in which `placeAfterParents()` returns messages that are written in a short
 * notation, so that each case reads as names before and after.
 */
import { expect, it } from 'vitest';
import { placeAfterParents } from './placeAfterParents';

/** Writes each message as "name" or "name<parent". */
const place = (...messages: string[]) =>
  placeAfterParents(
    messages.map((message) => {
      // `'q1'.split('<')` has one part, so `parentId` is undefined and the message counts as one
      // without a parent.
      const [id = '', parentId] = message.split('<');
      return { id, parentId };
    }),
  )
    .map(({ id }) => id)
    .join(' ');

it.each([
  [
    'leaves a chat in order as it is',
    ['q1', 'a1<q1', 'note', 'q2<a1', 'a2<q2'],
    'q1 a1 note q2 a2',
  ],
  ['moves answers behind their questions', ['a2<q2', 'a1<q1', 'q1', 'q2<a1'], 'q1 a1 q2 a2'],
  ['keeps the order of several answers', ['a1<q', 'a2<q', 'q', 'q2<a2'], 'q a1 a2 q2'],
  ['keeps messages whose parent is missing', ['b<gone', 'a'], 'b a'],
  ['keeps messages whose parents form a circle', ['a<b', 'b<a', 'c<c', 'd'], 'd a b c'],
  ['keeps duplicates', ['a<q', 'q', 'q', 'a<q'], 'q a q a'],
])('%s', (_, messages, expected) => {
  expect(place(...messages)).toBe(expected);
});
