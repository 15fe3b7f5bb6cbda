/*
 * Pins the wording of schedule descriptions, day times and time zones, and the zone that a cron
 * schedule falls back to. The expected texts are English although the code hands Russian phrases
 * to translate, so a changed translation can break these tests too.
 */
import { describe, expect, it } from 'vitest';
import {
  cronScheduleOf,
  describeRoutineSchedule,
  describeRoutineTimes,
  formatDayTime,
  localTimeZone,
} from './schedule';

describe('the description of a schedule', () => {
  // An empty or a full week reads as every day, and the 9 is dropped as no weekday. 90 minutes are
  // no whole number of hours and stay minutes. 9e15 lies beyond the last date JavaScript can hold,
  // 8.64e15 ms.
  it.each([
    [{ type: 'daily', time: '09:00' }, 'Every day · 09:00'],
    [{ type: 'daily', time: '09:00', weekdays: [] }, 'Every day · 09:00'],
    [{ type: 'daily', time: '09:00', weekdays: [0, 1, 2, 3, 4, 5, 6] }, 'Every day · 09:00'],
    [{ type: 'daily', time: '10:30', weekdays: [0, 6, 9] }, 'Days: Sat, Sun · 10:30'],
    [{ type: 'weekly', time: '09:00', weekdays: [5, 1, 3] }, 'Days: Mon, Wed, Fri · 09:00'],
    [{ type: 'interval', everyMinutes: 45 }, 'Every 45 min'],
    [{ type: 'interval', everyMinutes: 90 }, 'Every 90 min'],
    [{ type: 'interval', everyMinutes: 120 }, 'Every 2 h'],
    [{ type: 'once', at: 0 }, 'Once · Time not specified'],
    [{ type: 'once', at: 9e15 }, 'Once · Time not specified'],
    [{ type: 'cron' }, 'On a schedule'],
    [{ type: 'limit_reset' }, 'After the limit resets'],
    [{ type: 'interval', everyMinutes: '45' }, 'Schedule configured in Tolva'],
    [{}, 'Schedule configured in Tolva'],
  ])('describes %j', (schedule, text) => {
    expect(describeRoutineSchedule(schedule)).toBe(text);
  });

  it('formats a time with its day', () => {
    // Months count from zero, so 4 is May. The \s also accepts a narrow no-break space before AM.
    expect(formatDayTime(new Date(2026, 4, 7, 8, 5).getTime())).toMatch(/^May 7, 08:05\sAM$/);
  });
});

describe('a cron schedule', () => {
  it('uses UTC if it has no time zone', () => {
    const schedule = { type: 'cron', expression: '0 9 * * *' };
    expect(cronScheduleOf({ schedule })).toEqual({ expression: '0 9 * * *', timeZone: 'UTC' });
    expect(cronScheduleOf({ schedule: { type: 'daily' } })).toBeNull();
  });
});

// The second row asks for the device's own zone and so fits any machine; the rows that expect
// Asia/Tokyo need a device elsewhere. The last row takes the zone from the cron schedule, not from
// the routine.
it.each([
  [{ type: 'daily', time: '09:00' }, 'Asia/Tokyo', 'Every day · 09:00 · Asia/Tokyo'],
  [{ type: 'daily', time: '09:00' }, localTimeZone(), 'Every day · 09:00'],
  [{ type: 'interval', everyMinutes: 45 }, 'Asia/Tokyo', 'Every 45 min'],
  [{ type: 'cron', expression: '', timeZone: 'Asia/Tokyo' }, '', 'On a schedule · Asia/Tokyo'],
])(
  'names the time zone of %j in %s only if this device has another',
  (schedule, timeZone, text) => {
    expect(describeRoutineTimes({ schedule, timeZone })).toBe(text);
  },
);
