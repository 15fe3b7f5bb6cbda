/*
 * Checks nextRunOf with a table of schedules, all seen from the same Monday at 08:30, including
 * those that give null.
 */
import { expect, it } from 'vitest';
import { nextRunOf } from './nextRun';

/** A Monday. */
const now = new Date(2027, 0, 4, 8, 30).getTime();
/**
 * Uses local time like the tested code, so the expectations don't depend on the machine's time
 * zone.
 */
const on = (day: number, hours: number, minutes = 0) =>
  new Date(2027, 0, day, hours, minutes).getTime();

// A time equal to now doesn't count as next: daily at 08:30 moves to Tuesday, and an interval
// anchored at now first runs an hour later.
it.each<[Record<string, unknown> | null, number | null]>([
  [{ type: 'daily', time: '09:00' }, on(4, 9)],
  [{ type: 'daily', time: '08:30' }, on(5, 8, 30)],
  [{ type: 'weekly', time: '09:00', weekdays: [6] }, on(9, 9)],
  [{ type: 'weekly', time: '08:00', weekdays: [1] }, on(11, 8)],
  [{ type: 'interval', everyMinutes: 60, anchorAt: on(4, 0, 15) }, on(4, 9, 15)],
  [{ type: 'interval', everyMinutes: 60, anchorAt: now }, on(4, 9, 30)],
  [{ type: 'once', at: on(20, 7) }, on(20, 7)],
  [{ type: 'once', at: on(1, 7) }, null],
  [{ type: 'daily', time: '' }, null],
  [{ type: 'cron', expression: '0 9 * * *' }, null],
  [null, null],
])('%j runs first at %s', (schedule, at) => {
  expect(nextRunOf(schedule, now)).toBe(at);
});
