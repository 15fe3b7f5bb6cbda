// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it } from 'vitest';
import { formatBytes, formatDateTime } from '../engine/storageFormat';
import {
  botTimeLabel,
  formatClock,
  formatDateAndTime,
  formatDay,
  shortDateLabel,
  shortTimeLabel,
} from './formatTime';
import { applyLanguage, registerTranslations } from './translate';

// The language outlives a single test, and the expectations before each switch to Russian need
// English.
afterEach(() => applyLanguage('en'));

registerTranslations({ tasks: '{n} tasks' }, { tasks: '{n} задач' });

it('formats sizes and times for each language', () => {
  // Months count from 0, so this is 4 March. The date is built from local parts, so the expected
  // texts hold in any time zone.
  const afternoon = new Date(2026, 2, 4, 14, 32).getTime();
  const sizes = [900, 1536, 1.5 * 1024 ** 2, 10 * 1024 ** 3];
  const formatAll = () => [sizes.map((size) => formatBytes(size)), formatDateTime(afternoon)];
  // `\s` also accepts the narrow no-break space that some versions of the locale data put before
  // "PM".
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

// The first two values are beyond the range of `Date`, the third is 1 ms above `MAX_TIME`, and NaN
// fails both range comparisons.
it.each([9e15, 1.7e18, 253_402_300_800_000, Number.NaN])(
  'shows the impossible time %s like an unknown one',
  (at) => {
    const now = Date.now();
    const shown = [formatDateAndTime(at), formatClock(at), formatDay(at, now), botTimeLabel(at)];
    expect(shown).toEqual(['', '', '', '']);
    expect(formatDateTime(at)).toBeNull();
  },
);

beforeEach(() => localStorage.clear());

it('shows the time for today, and the date for other days', () => {
  // At 00:05, one minute back is still today, but ten minutes back is 23:55 on 8 May. A label
  // based on elapsed hours would fail here.
  const now = new Date(2026, 4, 9, 0, 5).getTime();
  expect(shortDateLabel(now - 60_000, now)).toMatch(/^12:04\sAM$/);
  expect(shortDateLabel(now - 600_000, now)).toBe('05/08');
});

it('labels times by the local day in English and Russian', () => {
  // Six minutes before this is 23:59 on 28 February, which also crosses a month. Two days back is
  // 27 February, too old for "Yesterday".
  const now = new Date(2026, 2, 1, 0, 5).getTime();
  const before = (minutes: number) => now - minutes * 60_000;
  const labels = (label: typeof botTimeLabel) => [
    label(before(1), now),
    label(before(6), now),
    label(before(60 * 24 * 2), now),
    label(0, now),
  ];
  const atNight = expect.stringMatching(/^12:04\sAM$/);
  expect(labels(shortTimeLabel)).toEqual([atNight, 'Feb 28', 'Feb 27', '']);
  expect(labels(botTimeLabel)).toEqual([atNight, 'Yesterday', 'Feb 27', '']);
  applyLanguage('ru');
  expect(labels(botTimeLabel)).toEqual(['00:04', 'Вчера', '27 февр.', '']);
});
