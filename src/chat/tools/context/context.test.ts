/*
 * Checks the steps of continuing a full chat in a new one: measuring how full the context is,
 * wording the new thread's title and first lines, and finding the finished summary among the
 * messages. The functions are called directly with small made-up states, so no engine runs.
 */
import { expect, it } from 'vitest';
import { makeInstance } from '../../../models/testing/makeInstance';
import { makeBot, makeMessage, makeThread } from '../../../shell/engineState/testEngine';
import { getContextPercent, isContextNearlyFull } from './contextUsage';
import { findSummaryReply } from './findSummaryReply';
import { continuationPreamble, continuationTitle } from './handoffTexts';

/**
 * The small window keeps the numbers easy to follow: 560 characters fill 70 percent of 200 tokens,
 * that is 140 tokens of four characters each.
 */
const instance = makeInstance('one', 'One', {
  models: { default: 'm', options: [{ id: 'm', label: 'M', contextWindow: 200 }] },
});

function percentOf(characters: number, streamed = 0, model = 'm'): number | null {
  return getContextPercent({
    instances: [instance],
    selectedBot: makeBot('a', { modelSelection: { instanceId: 'one', model } }),
    selectedTask: makeThread('a-main'),
    selectedMessages: [makeMessage('m1', 1, { text: 'x'.repeat(characters) })],
    selectedStream: [{ key: 'd', text: 'y'.repeat(streamed), done: false }],
  });
}

// The limit for "nearly full" is 70 percent. 552 characters are exactly 138 tokens, or 69 percent,
// and a single character more already counts as 70. 9000 characters would be far above the window,
// so the result is capped at 100.
it.each([
  [560, 0, 70, true],
  [553, 0, 70, true],
  [552, 0, 69, false],
  [0, 560, 70, true],
  [9000, 0, 100, true],
])(
  'counts %i written and %i streaming characters as %i percent of the context window',
  (written, streamed, percent, isFull) => {
    expect(percentOf(written, streamed)).toBe(percent);
    expect(isContextNearlyFull(percent)).toBe(isFull);
  },
);

it('reports no context use for a model whose context window is unknown', () => {
  expect(percentOf(9000, 0, 'other')).toBeNull();
  expect(isContextNearlyFull(null)).toBe(false);
});

it('titles a continued thread after the old one, and starts it with the summary', () => {
  expect(continuationTitle(' A  plan ', 'en')).toBe('Continued: A plan');
  expect(continuationTitle('', 'ru')).toBe('Продолжение');
  // A long title is cut to 44 characters including the ellipsis, here 43 letters and the sign.
  expect(continuationTitle('x'.repeat(60), 'en')).toBe(`Continued: ${'x'.repeat(43)}…`);
  // Each lion takes two UTF-16 units, so a cut after 43 units would split the first one. It is
  // dropped whole, which leaves 42 letters.
  expect(continuationTitle(`${'x'.repeat(42)}🦁🦁`, 'en')).toBe(`Continued: ${'x'.repeat(42)}…`);
  expect(continuationPreamble(' All \n', 'en').split('\n').slice(0, 4)).toEqual([
    'Context from the previous chat (summary):',
    '',
    'All',
    '',
  ]);
});

const request = { text: 'Sum up', sentAt: 10 };
/**
 * The trailing space differs from the request on purpose: the question must still be recognized.
 */
const question = makeMessage('q', 20, { role: 'user', text: 'Sum up ' });
const createReply = (id: string, values = {}) => makeMessage(id, 30, values);

// A reply counts as complete when the turn has ended or another message follows it. With a
// repeated request, only replies after the last one count. If the request itself is missing, time
// decides: "old" at 5 lies before `sentAt` 10, while "one" at 30 lies after it.
it.each([
  ['no reply yet', [createReply('old'), question], false, null],
  ['a reply that is still growing', [question, createReply('one')], true, null],
  [
    'a reply whose turn has ended',
    [createReply('old'), question, createReply('one')],
    false,
    'one',
  ],
  [
    'a reply that is followed by another message',
    [question, createReply('one'), createReply('two')],
    true,
    'one',
  ],
  ['only tool steps', [question, createReply('step', { kind: 'activity' })], false, null],
  [
    'a reply to an earlier identical request',
    [question, createReply('one'), question],
    false,
    null,
  ],
  [
    'the request is missing, but a later reply exists',
    [makeMessage('old', 5), createReply('one')],
    false,
    'one',
  ],
])('finds the summary reply only when it is complete: %s', (_, messages, isBusy, expected) => {
  expect(findSummaryReply(messages, request, isBusy)).toBe(expected);
});
