/*
 * Pins down the two rules that decide when suggestions and tips appear. The same three sample
 * messages are combined into different threads, and their order in the array is what matters.
 */
import { expect, it } from 'vitest';
import { makeMessage } from '../../shell/engineState/testEngine';
import { countAnswers, hasOnlyIntroduction } from './answerCount';

const question = makeMessage('q', 1, { role: 'user' });
const answer = makeMessage('a', 2);
const step = makeMessage('s', 2, { kind: 'activity', text: '' });

it('counts answered questions and ignores work steps', () => {
  // The first answer has no question before it and is not counted. The next question is answered
  // after the skipped step, giving 1, and the last one stays open.
  expect(countAnswers([answer, question, step, answer, question])).toEqual({
    answers: 1,
    isLastAnswer: false,
  });
  expect(countAnswers([question, answer, step])).toEqual({ answers: 1, isLastAnswer: true });
});

it.each([
  ['only the greeting', 'main', [answer], true],
  ['one answer', 'other', [answer], false],
  ['a question of the user', 'main', [answer, question], false],
  ['three answers', 'main', [answer, answer, answer], false],
])(
  'decides whether to offer first actions after %s in the thread "%s"',
  (_, threadId, messages, isOffered) => {
    // The bot has no `mainThreadId` here, so its `threadId` serves as the main thread.
    expect(hasOnlyIntroduction({ threadId: 'main' }, threadId, messages)).toBe(isOffered);
  },
);
