// @vitest-environment jsdom
import { afterEach, expect, it } from 'vitest';
import { applyLanguage } from '../../i18n/translate';
import { makeBot, makeThread } from '../../shell/engineState/testEngine';
import { countThreads, formatCount } from './teamStats';

// The language outlives a test. The plural test ends in Russian, and its next row expects English
// first.
afterEach(() => applyLanguage('en'));

// Russian goes by the last digits: 21 takes the same form as 1, but 11 does not.
it.each([
  [0, '0 threads', '0 диалогов'],
  [1, '1 thread', '1 диалог'],
  [3, '3 threads', '3 диалога'],
  [11, '11 threads', '11 диалогов'],
  [21, '21 threads', '21 диалог'],
])('formats a count of %s threads in English and Russian', (count, english, russian) => {
  expect(formatCount('threads', count)).toBe(english);
  applyLanguage('ru');
  expect(formatCount('threads', count)).toBe(russian);
});

it.each([
  ['without the main thread and archived threads', 1, undefined],
  ['including threads that are not loaded', 79, 80],
  ['at least the loaded ones, even if the engine reports fewer', 1, 0],
])('counts the threads of a bot: %s', (_, expected, open) => {
  // Only `x` counts as listed, because `b-main` is the main thread and `y` is archived. With
  // `open` at 80 the result is max(1, 79) = 79, and with 0 it is max(1, -1) = 1.
  const tasks = [makeThread('b-main'), makeThread('x'), makeThread('y', { archivedAt: 1 })];
  const counts = { settled: 0, archived: 1, runs: 0, settledMore: 0 };
  const threadCounts = open === undefined ? undefined : { ...counts, open };
  expect(countThreads(makeBot('b', { tasks, threadCounts }))).toBe(expected);
});
