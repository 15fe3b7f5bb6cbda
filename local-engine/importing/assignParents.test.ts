/*
 * Checks assignParents with chats written as short strings. Each case is parsed into messages, run
 * to its end and written back in the same notation, so that input and expectation can be compared
 * by eye.
 */
import { expect, it } from 'vitest';
import { runToEnd } from '../../src/engine/runToEnd';
import { assignParents } from './assignParents';

/**
 * Writes each message as "name" or "name<answered message". Names of questions start with q, and
 * "^" is the start of the chat.
 */
const describeParents = (...messages: string[]) => {
  // "q2" leaves the answered message undefined, as if the source did not name it, while "q1<^"
  // makes it null.
  const imported = messages.map((message) => {
    const [id = '', to] = message.split('<');
    return { id, isQuestion: id.startsWith('q'), answersTo: to === '^' ? null : to };
  });
  const parents = runToEnd(assignParents(imported));
  // Sorted, because questions enter the map after all answers; expectations must be in this order
  // too.
  return [...parents].map(([id, parent]) => `${id}<${parent ?? '^'}`).sort();
};

it.each([
  ['a chat without parent IDs', ['q1', 'a1', 'q2'], ['a1<q1', 'q1<^', 'q2<a1']],
  [
    'a chat with an edited first question',
    ['q1<^', 'a1<q1', 'q2<^', 'a2<q2'],
    ['a1<q1', 'a2<q2', 'q1<^', 'q2<^'],
  ],
  [
    'a chat that continues after a regenerated answer',
    ['q1<^', 'a1<q1', 'q2<a1', 'a2<q1', 'q3<a2'],
    ['a1<q1', 'a2<a1', 'q1<^', 'q2<a2', 'q3<a2'],
  ],
  ['a chat in which a parent is missing', ['q1<^', 'a1<q1', 'q2<gone'], ['a1<q1', 'q1<^', 'q2<a1']],
  ['a chat with a duplicate message', ['q1<^', 'a1<q1', 'a1<q1'], ['a1<q1', 'q1<^']],
])('assigns parents to the messages of %s so that all can be reached', (_, messages, expected) => {
  expect(describeParents(...messages)).toEqual(expected);
});
