import { expect, it } from 'vitest';
import { makeInstance } from '../../../models/testing/makeInstance';
import { makeBot, makeMessage, makeThread } from '../../../shell/engineState/testEngine';
import { getContextPercent, isContextNearlyFull } from './contextUsage';
import { findSummaryReply } from './findSummaryReply';
import { continuationPreamble, continuationTitle } from './handoffTexts';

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
  expect(continuationTitle('x'.repeat(60), 'en')).toBe(`Continued: ${'x'.repeat(43)}…`);
  expect(continuationTitle(`${'x'.repeat(42)}🦁🦁`, 'en')).toBe(`Continued: ${'x'.repeat(42)}…`);
  expect(continuationPreamble(' All \n', 'en').split('\n').slice(0, 4)).toEqual([
    'Context from the previous chat (summary):',
    '',
    'All',
    '',
  ]);
});

const request = { text: 'Sum up', sentAt: 10 };
const asked = makeMessage('q', 20, { role: 'user', text: 'Sum up ' });
const said = (id: string, values = {}) => makeMessage(id, 30, values);

it.each([
  ['nothing yet', [said('old'), asked], false, null],
  ['a growing answer', [asked, said('one')], true, null],
  ['an answer whose turn is over', [said('old'), asked, said('one')], false, 'one'],
  ['an answer with another behind it', [asked, said('one'), said('two')], true, 'one'],
  ['steps only', [asked, said('step', { kind: 'activity' })], false, null],
  ['the answer to the last of two requests', [asked, said('one'), asked], false, null],
  ['no request, but later words', [makeMessage('old', 5), said('one')], false, 'one'],
])('looks for the summary reply in %s', (_, messages, isBusy, expected) => {
  expect(findSummaryReply(messages, request, isBusy)).toBe(expected);
});
