/*
 * Checks the wording of reset times against a fixed `now`.
 */
import { expect, it } from 'vitest';
import { resetTimeText } from './resetTimeText';

const now = Date.UTC(2026, 11, 1);
const [minute, hour, day] = [60_000, 3600_000, 86_400_000];

// The value divided by 1000 is about 1.8e9, below 1e11, so it is read as seconds. 59 seconds round
// up to one minute.
it.each([
  [now + 2 * day + 3 * hour + 5 * minute, 'Resets in 2d 3h'],
  [now + day, 'Resets in 1d'],
  [now + hour + 20 * minute, 'Resets in 1h 20 min'],
  [now + 59_000, 'Resets in 1 min'],
  [(now + 45 * minute) / 1000, 'Resets in 45 min'],
  [now, 'Reset time has passed — refresh the data'],
  [null, 'Reset time not provided'],
])('formats the reset time %s as "%s"', (time, text) => {
  expect(resetTimeText(time, now)).toBe(text);
});
