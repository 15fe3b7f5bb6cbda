/*
 * Pins down the rules by which a message counts as an answer, can be edited, regenerated or
 * retried, or has versions. The cases build short message lists in which the id prefix, role,
 * kind, time and parentId decide the outcome. Ids and times are therefore part of each case and
 * not mere filler.
 */
import { describe, expect, it } from 'vitest';
import type { Message } from '../../../engine/records/types';
import { makeMessage } from '../../../shell/engineState/testEngine';
import {
  findRetry,
  isAnswerMessage,
  isRealUserText,
  messageSiblings,
  questionForLastAnswer,
} from './branches';

/**
 * Only the role is preset; later values win, so a case can still override it.
 */
const user = (id: string, at: number, values: Partial<Message> = {}) =>
  makeMessage(id, at, { role: 'user', ...values });
const bot = makeMessage;

// Each row changes one thing about a normal reply. The last one shows that the closing bracket
// matters: "[cronology]" does not match "[cron]".
it.each<[string, Message, boolean]>([
  ['a normal reply', bot('a', 1), true],
  ['a tool step', bot('a', 1, { kind: 'activity' }), false],
  ['a message of the user', user('a', 1), false],
  ['a stopped answer', bot('stopped-seq65-x', 1), false],
  ['the greeting', bot('a', 1, { helperIntro: true }), false],
  ['a scheduled report', bot('a', 1, { automation: true }), false],
  ['a report with the cron prefix', bot('a', 1, { text: '  [Cron] backup done' }), false],
  [
    'a text that only starts like the cron prefix',
    bot('a', 1, { text: '[cronology] is no word' }),
    true,
  ],
])('decides whether %s counts as an answer', (_name, message, expected) => {
  expect(isAnswerMessage(message)).toBe(expected);
});

it('allows editing only of saved user messages with text', () => {
  // Only "a" lacks one of the prefixes that mark messages existing on this device alone.
  const ids = ['a', 'optimistic-1', 'local-1', 'queued-1'];
  expect(ids.filter((id) => isRealUserText(user(id, 1)))).toEqual(['a']);
  expect(isRealUserText(user('a', 1, { text: ' \n' }))).toBe(false);
});

describe('regenerating an answer', () => {
  // These objects are shared by the rows below, so a case must not change them.
  const [ask, answer] = [user('ask', 1), bot('answer', 2)];
  // A tool step is not of the kind "text", so it does not take the place of the newest answer.
  const step = bot('step', 3, { kind: 'activity' });
  it.each<[string, Message[], string | undefined]>([
    ['the newest answer', [ask, answer], 'ask'],
    ['the newest answer, followed by tool steps', [ask, answer, step], 'ask'],
    ['an older answer', [ask, answer, bot('later', 3)], undefined],
    ['an answer without a question', [answer], undefined],
    ['an answer to a queued message', [user('queued-1', 1), answer], undefined],
    [
      'an answer to a user message that is not text',
      [user('w', 1, { kind: 'widget' }), answer],
      undefined,
    ],
  ])('decides whether there is a question to send again for %s', (_name, messages, questionId) => {
    // Compares ids, so a missing question and an expected undefined match as well.
    expect(questionForLastAnswer(messages, answer)?.id).toBe(questionId);
  });
});

it.each<[string, Message[], object | undefined]>([
  ['nothing follows', [], { isLast: true }],
  ['only tool steps follow', [bot('step', 3, { kind: 'activity' })], { isLast: true }],
  ['another answer follows', [bot('later', 3)], { isLast: false }],
  ['another question follows', [user('b', 3, { text: 'Other' })], { isLast: false }],
  ['the same question follows', [user('b', 3, { text: 'ask' })], undefined],
])('decides whether a failed answer can be retried when %s', (_name, later, expected) => {
  // findRetry does not read hasFailed; it goes by the position of the message in the list.
  const [ask, failed] = [user('ask', 1, { text: 'ask' }), bot('failed', 2, { hasFailed: true })];
  // The list must contain this very object, because findRetry looks it up with indexOf; an equal
  // copy would not be found.
  const retry = findRetry([ask, failed, ...later], failed);
  // An undefined expectation stays undefined; otherwise the question is added, giving for example
  // { question: ask, isLast: true }.
  expect(retry).toEqual(expected && { question: ask, ...expected });
});

describe('versions of a question', () => {
  const ids = (messages: Message[], message: Message) =>
    messageSiblings(messages, message)?.map(({ id }) => id);

  // The list holds the versions in the wrong order, at 5 and 2, so the result shows the sorting by
  // time. "other" is alone under its parent "q", and the answer shares "p" but is not from the
  // user, so neither has versions.
  it('are the questions with the same parent, oldest first', () => {
    const second = user('second', 5, { parentId: 'p' });
    const first = user('first', 2, { parentId: 'p' });
    const other = user('other', 3, { parentId: 'q' });
    const answer = bot('answer', 4, { parentId: 'p' });
    const messages = [second, first, other, answer];
    expect(ids(messages, second)).toEqual(['first', 'second']);
    expect(ids(messages, other)).toBeUndefined();
    expect(ids(messages, answer)).toBeUndefined();
  });

  it('also exist for the first question, but only if the engine supports branches', () => {
    // A parentId of null is a group of its own, for questions at the start of a thread.
    const roots = [user('a', 1, { parentId: null }), user('b', 2, { parentId: null })];
    // Here parentId is undefined, so these two are not grouped, although they also have no parent.
    const loose = [user('c', 3), user('d', 4)];
    const messages = [...roots, ...loose];
    // Both roots see a group of two; the loose messages get undefined instead of a group of one.
    expect(messages.map((message) => ids(messages, message)?.length)).toEqual([
      2,
      2,
      undefined,
      undefined,
    ]);
  });
});
