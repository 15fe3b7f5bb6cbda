/*
 * Checks the estimate of context use at the edges of its range: around the warning limit, above
 * the full window and without a known window.
 */
import { expect, it } from 'vitest';
import { makeInstance } from '../../../models/testing/makeInstance';
import { makeBot, makeMessage, makeThread } from '../../../shell/engineState/testEngine';
import { getContextPercent, isContextNearlyFull } from './contextUsage';

const instance = makeInstance('one', 'One', {
  models: { default: 'm', options: [{ id: 'm', label: 'M', contextWindow: 200 }] },
});

/**
 * Written and streaming text are separate inputs, so a case can show that an unfinished answer
 * counts as much as a stored message.
 */
function percentOf(characters: number, streamed = 0, model = 'm'): number | null {
  return getContextPercent({
    instances: [instance],
    selectedBot: makeBot('a', { modelSelection: { instanceId: 'one', model } }),
    selectedTask: makeThread('a-main'),
    selectedMessages: [makeMessage('m1', 1, { text: 'x'.repeat(characters) })],
    selectedStream: [{ key: 'd', text: 'y'.repeat(streamed), done: false }],
  });
}

// The neighbours 552 and 553 pin down where the warning begins.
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
  // The instance lists only model "m", so "other" has no window and even 9000 characters give
  // null.
  expect(percentOf(9000, 0, 'other')).toBeNull();
  expect(isContextNearlyFull(null)).toBe(false);
});
