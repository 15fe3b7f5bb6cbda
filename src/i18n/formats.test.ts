// @vitest-environment jsdom
import { afterEach, expect, it } from 'vitest';
import { formatBytes, formatDateTime } from '../engine/storageFormat';
import { botTimeLabel, formatClock, formatDateAndTime, formatDay } from './formatTime';
import { applyLanguage, registerTranslations, translate } from './translate';

afterEach(() => applyLanguage('en'));

// Each text holds a single form of the noun, so "1 task" and "2 задачи" can only come from
// adjusting it to the number.
registerTranslations({ tasks: '{n} tasks' }, { tasks: '{n} задач' });

// In Russian the last digit decides, except for 11 to 14: 21 takes the singular, but 11 and 112
// take the form for many. "1,001" is read as 1001 and ends in 1, so it is singular too. "Ada" is
// no number and leaves the noun as it is.
it.each([
  [0, '0 tasks', '0 задач'],
  [1, '1 task', '1 задача'],
  [2, '2 tasks', '2 задачи'],
  [5, '5 tasks', '5 задач'],
  [11, '11 tasks', '11 задач'],
  [14, '14 tasks', '14 задач'],
  [21, '21 tasks', '21 задача'],
  [112, '112 tasks', '112 задач'],
  ['1,001', '1,001 tasks', '1,001 задача'],
  ['Ada', 'Ada tasks', 'Ada задач'],
])('uses the right plural form for %s', (n, english, russian) => {
  expect(translate('tasks', { n })).toBe(english);
  applyLanguage('ru');
  expect(translate('tasks', { n })).toBe(russian);
});

it('formats sizes and times for each language', () => {
  const afternoon = new Date(2026, 2, 4, 14, 32).getTime();
  const sizes = [900, 1536, 1.5 * 1024 ** 2, 10 * 1024 ** 3];
  // This is a function so that the second call formats again after the language has changed.
  const formatAll = () => [sizes.map((size) => formatBytes(size)), formatDateTime(afternoon)];
  expect(formatAll()).toEqual([
    ['900 B', '1.5 KB', '1.5 MB', '10 GB'],
    expect.stringMatching(/^Mar 4, 2026, 02:32\sPM$/),
  ]);
  expect(formatDateAndTime(afternoon)).toMatch(/2:32:00\sPM$/);
  applyLanguage('ru');
  expect(formatAll()).toEqual([
    ['900 Б', '1,5 КБ', '1,5 МБ', '10 ГБ'],
    expect.stringMatching(/^4 мар.* 2026.* 14:32$/),
  ]);
});

it.each([9e15, 1.7e18, 253_402_300_800_000, Number.NaN])(
  'shows the impossible time %s like an unknown one',
  (at) => {
    const now = Date.now();
    const shown = [formatDateAndTime(at), formatClock(at), formatDay(at, now), botTimeLabel(at)];
    expect(shown).toEqual(['', '', '', '']);
    // Unlike the other formatters, this one reports an unusable time as null, not as an empty
    // string.
    expect(formatDateTime(at)).toBeNull();
  },
);
