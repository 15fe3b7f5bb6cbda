/*
 * Checks the texts for the reset time, both relative to today in local time and as a plain UTC
 * time.
 */
import { expect, it, vi } from 'vitest';
import { starterResetText, utcTime } from './resetTexts';

it('formats the reset time in local time and in UTC', () => {
  // Months count from 0, so 11 is December. The fixed `now` makes "today" and "tomorrow"
  // independent of the day the test runs.
  const now = new Date(2026, 11, 30, 13);
  const at = (day: number, hour: number, minute: number) =>
    new Date(2026, 11, day, hour, minute).toISOString();
  expect(starterResetText(at(30, 20, 30), 'ru', now)).toBe('сегодня в 20:30');
  expect(starterResetText(at(31, 1, 0), 'en', now)).toMatch(/^tomorrow at 01:00\sAM$/);
  expect(starterResetText('soon', 'en', now)).toBeNull();
  expect(['2026-12-30T07:30:00Z', '2026-12-30T09:30:00+02:00', 'soon', null].map(utcTime)).toEqual([
    '07:30 UTC',
    '07:30 UTC',
    '00:00 UTC',
    '00:00 UTC',
  ]);
  vi.unstubAllEnvs();
});
