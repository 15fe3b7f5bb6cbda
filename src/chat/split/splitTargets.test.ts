/*
 * Checks how the second pane picks, restores and lists its threads. The bots a and b are built
 * once and shared by the tests, and ids such as a-main are the main threads that the test bots
 * come with.
 */
import { expect, it } from 'vitest';
import { makeBot, makeThread } from '../../shell/engineState/testEngine';
import {
  defaultSplitTarget,
  formatSplitOptionValue,
  parseSplitOptionValue,
  parseStoredSplitTarget,
  splitThreadOptions,
} from './splitTargets';

/**
 * The array holds a-2 before a-3, so a plain search meets a-2 first, while the option list sorts
 * by time and puts a-3 first. The archived thread must not turn up in either.
 */
const threads = [
  makeThread('a-old', { archivedAt: 1 }),
  makeThread('a-2'),
  makeThread('a-3', { updatedAt: 9 }),
];
const a = makeBot('a', { tasks: threads });
const b = makeBot('b');

it.each([
  ['the main thread of another bot', [a, b], 'a-main', 'b-main'],
  ['another thread of the only bot', [a], 'a-main', 'a-2'],
  ['a thread that is neither archived nor open', [a], 'a-2', 'a-3'],
  ['the open thread if there is no other', [b], 'b-main', 'b-main'],
])('opens the split view with %s', (_name, bots, selected, threadId) => {
  // With only b and its main thread open, nothing else is left to choose, so the result is that
  // same thread.
  const selection = { botId: bots[0]?.id ?? '', threadId: selected };
  expect(defaultSplitTarget(bots, selection)?.threadId).toBe(threadId);
});

it.each([
  ['{"botId":"a","threadId":"a-2"}', 'a-2'],
  ['{"botId":"a","threadId":"gone"}', 'a-main'],
  ['{"botId":"gone","threadId":"a-2"}', undefined],
  ['{"botId":"a"}', undefined],
  ['null', undefined],
  ['{', undefined],
  [null, undefined],
])('restores the stored split target %s as the thread %s', (stored, threadId) => {
  // Only a missing thread of a known bot falls back to the main thread. The other bad inputs give
  // null, which the optional chaining turns into undefined.
  expect(parseStoredSplitTarget(stored, [a, b])?.threadId).toBe(threadId);
});

it('offers the main chat of each bot, then its threads, the newest first', () => {
  const options = splitThreadOptions([a, b], 'Main');
  expect(options.map(({ label }) => label)).toEqual(['a · Main', 'a · a-3', 'a · a-2', 'b · Main']);
  const last = { botId: 'b', threadId: 'b-main' };
  expect(parseSplitOptionValue(formatSplitOptionValue(last))).toEqual(last);
  // The separator stands at index 0, so the bot id would be empty and the value is rejected.
  expect(parseSplitOptionValue('::b-main')).toBeNull();
});
