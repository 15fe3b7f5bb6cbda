/*
 * Checks how a date is worded, depending on its distance from today. Months count from 0, so 4 is
 * May.
 */
import { expect, it } from 'vitest';
import { formatDay } from '../../i18n/formatTime';

it.each([
  [2026, 4, 20, 'Today'],
  [2026, 4, 19, 'Yesterday'],
  [2026, 4, 14, 'Thursday, May 14'],
  [2026, 0, 2, 'January 2'],
  [2025, 11, 31, 'December 31, 2025'],
])('formats the date %i-%i-%i', (year, month, date, name) => {
  // At 00:05, 23:59 of the day before is six minutes ago but already "Yesterday".
  const now = new Date(2026, 4, 20, 0, 5).getTime();
  expect(formatDay(new Date(year, month, date, 23, 59).getTime(), now)).toBe(name);
});
