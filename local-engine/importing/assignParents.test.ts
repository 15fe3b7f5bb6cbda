import { expect, it } from 'vitest';
import { assignParents } from './assignParents';

/**
 * Writes each message as "name" or "name<answered message". Names of questions start with q, and
 * "^" is the start of the chat.
 */
const place = (...messages: string[]) => {
  const parents = assignParents(
    messages.map((message) => {
      const [id = '', to] = message.split('<');
      return { id, isQuestion: id.startsWith('q'), answersTo: to === '^' ? null : to };
    }),
  );
  return [...parents].map(([id, parent]) => `${id}<${parent ?? '^'}`).sort();
};

it.each([
  ['a chat that names no parents', ['q1', 'a1', 'q2'], ['a1<q1', 'q1<^', 'q2<a1']],
  [
    'an edited first question',
    ['q1<^', 'a1<q1', 'q2<^', 'a2<q2'],
    ['a1<q1', 'a2<q2', 'q1<^', 'q2<^'],
  ],
  [
    'a new answer, with which the chat went on',
    ['q1<^', 'a1<q1', 'q2<a1', 'a2<q1', 'q3<a2'],
    ['a1<q1', 'a2<a1', 'q1<^', 'q2<a2', 'q3<a2'],
  ],
  ['a parent that was left out', ['q1<^', 'a1<q1', 'q2<gone'], ['a1<q1', 'q1<^', 'q2<a1']],
  ['a message that comes twice', ['q1<^', 'a1<q1', 'a1<q1'], ['a1<q1', 'q1<^']],
])('assigns parents to the messages of %s so that all can be reached', (_, messages, expected) => {
  expect(place(...messages)).toEqual(expected);
});
