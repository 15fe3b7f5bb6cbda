/*
 * Pins down when schedules run and which ones are refused. Times are written as UTC text and
 * compared with what nextRunAfter returns, for single steps and for chains of three runs, with
 * both clock changes in Berlin and New York among them. The helpers build schedules without
 * checking them, so the same ones can be passed to nextRunAfter as stored data and to readSchedule
 * as outside input.
 */
import { expect, test } from 'vitest';
import { nextRunAfter, readSchedule } from './schedule';

const at = (text: string) => Date.parse(text);
const cron = (expression: string, timeZone: string) => ({ type: 'cron', expression, timeZone });
const daily = (time: string) => ({ type: 'daily', time });
/**
 * The anchor is off the quarter hour on purpose: every(15) runs at minutes 07, 22, 37 and 52,
 * which shows that runs are counted from the anchor and not from the full hour.
 */
const every = (minutes: number) => ({
  type: 'interval',
  everyMinutes: minutes,
  anchorAt: at('2027-01-01T10:07Z'),
});

const [berlin, newYork] = ['Europe/Berlin', 'America/New_York'];

/** The next three runs on a machine that never sleeps. */
function nextThree(schedule: object, after: string, timeZone = 'UTC'): string[] {
  let last = at(after);
  return [1, 2, 3].map(() => {
    // Each result is the starting point of the next search, so a run that was returned twice would
    // show up. A missing run becomes 0 and appears as a date in 1970, which no case expects.
    last = nextRunAfter(schedule as Record<string, unknown>, last, timeZone) ?? 0;
    return `${new Date(last).toISOString().slice(0, 16)}Z`;
  });
}

// The start is excluded: 09:00 on Friday, 1 January leads to Monday the 4th. In the Berlin case
// the start, 00:30 UTC, is the first 02:30 of that day, so the second one is passed over and the
// next run is on 1 November.
test.each([
  ['weekday mornings', cron('0 9 * * 1-5', 'UTC'), '2027-01-01T09:00Z', '2027-01-04T09:00Z'],
  [
    'a schedule with its own time zone',
    cron('0 9 * * *', 'Asia/Tokyo'),
    '2027-01-01T12:00Z',
    '2027-01-02T00:00Z',
  ],
  ['Sunday written as 7', cron('30 8 * * 7', 'UTC'), '2027-01-01T00:00Z', '2027-01-03T08:30Z'],
  [
    'a day of the month or a weekday',
    cron('0 0 13 * 5', 'UTC'),
    '2027-01-09T00:00Z',
    '2027-01-13T00:00Z',
  ],
  ['a leap day', cron('0 0 29 2 *', 'UTC'), '2027-01-01T00:00Z', '2028-02-29T00:00Z'],
  [
    'an unsorted list of minutes',
    cron('45,5 9 * * *', 'UTC'),
    '2027-01-01T09:00Z',
    '2027-01-01T09:05Z',
  ],
  [
    'every 20 minutes from minute 5',
    cron('5/20 * * * *', 'UTC'),
    '2027-01-01T09:05Z',
    '2027-01-01T09:25Z',
  ],
  [
    'only once in an hour that the clock change repeats',
    cron('30 2 * * *', 'Europe/Berlin'),
    '2027-10-31T00:30Z',
    '2027-11-01T01:30Z',
  ],
  [
    'every 45 minutes from its start',
    { type: 'interval', everyMinutes: 45, anchorAt: at('2027-01-01T10:00Z') },
    '2027-01-01T11:00Z',
    '2027-01-01T11:30Z',
  ],
  [
    'a single run',
    { type: 'once', at: at('2027-01-02T00:00Z') },
    '2027-01-01T00:00Z',
    '2027-01-02T00:00Z',
  ],
])('calculates the next run: %s', (_, schedule, after, next) => {
  expect(new Date(nextRunAfter(schedule, at(after), 'UTC') ?? 0)).toEqual(new Date(next));
});

// In spring, 02:00 and 02:30 in Berlin both fall into the gap and would both become 01:00 UTC.
// After that run the wall clock shows 03:00, so 02:30 is no longer ahead and the day gets one run.
// In autumn, a start at 01:10 UTC is 02:10 on the wall clock. 02:30 looks ahead, but stands for
// 00:30 UTC, which has passed, so the search moves on to the next day.
test.each([
  // Berlin, before and after the clocks go forward on 28 March 2027.
  [daily('08:00'), berlin, '2027-03-27T00:00Z', ['27T07:00Z', '28T06:00Z', '29T06:00Z']],
  // 02:30 does not exist on that day, so the routine runs as soon as the clocks have changed.
  [daily('02:30'), berlin, '2027-03-27T00:00Z', ['27T01:30Z', '28T01:00Z', '29T00:30Z']],
  [cron('0,30 2 * * *', berlin), '', '2027-03-27T12:00Z', ['28T01:00Z', '29T00:00Z', '29T00:30Z']],
  [daily('02:30'), newYork, '2027-03-13T00:00Z', ['13T07:30Z', '14T07:00Z', '15T06:30Z']],
  // In autumn the time occurs twice, and the routine runs once.
  [daily('02:30'), berlin, '2027-10-30T00:00Z', ['30T00:30Z', '31T00:30Z', '01T01:30Z']],
  [daily('01:30'), newYork, '2027-11-06T00:00Z', ['06T05:30Z', '07T05:30Z', '08T06:30Z']],
  // A schedule that is set during the repeated hour does not run again on that day.
  [daily('02:30'), berlin, '2027-10-31T01:10Z', ['01T01:30Z', '02T01:30Z', '03T01:30Z']],
  // A run every quarter of an hour keeps its rhythm through both clock changes.
  [cron('*/15 * * * *', berlin), '', '2027-03-28T00:30Z', ['28T00:45Z', '28T01:00Z', '28T01:15Z']],
  [cron('*/15 * * * *', berlin), '', '2027-10-31T00:40Z', ['31T00:45Z', '31T01:00Z', '31T01:15Z']],
  [every(15), newYork, '2027-11-07T05:50Z', ['07T05:52Z', '07T06:07Z', '07T06:22Z']],
  [
    { type: 'weekly', time: '18:00', weekdays: [5, 1] },
    newYork,
    '2027-01-01T12:00Z',
    ['01T23:00Z', '04T23:00Z', '08T23:00Z'],
  ],
  [
    { type: 'daily', time: '10:30', weekdays: [0, 6] },
    '',
    '2027-01-01T00:00Z',
    ['02T10:30Z', '03T10:30Z', '09T10:30Z'],
  ],
])('calculates the next three runs of %j in %s after %s', (schedule, timeZone, after, runs) => {
  const next = nextThree(schedule, after, timeZone || 'UTC');
  // Drops the year and month, so 01T01:30Z after 31T00:30Z is the first day of the following
  // month.
  expect(next.map((run) => run.slice(8))).toEqual(runs);
});

// The search walks through real calendar days, so day 31 is skipped in February and April and does
// not spill over into the next month.
test('a schedule for day 31 runs only in months with 31 days', () => {
  const runs = ['2027-01-31T09:00Z', '2027-03-31T09:00Z', '2027-05-31T09:00Z'];
  expect(nextThree(cron('0 9 31 * *', 'UTC'), '2027-01-01T00:00Z')).toEqual(runs);
});

test('returns no next run for a schedule that never occurs', () => {
  const start = at('2027-01-01T00:00Z');
  // These go to nextRunAfter without readSchedule, as stored schedules do. 30 February ends the
  // search only after its full range of 8 × 366 days. A weekly schedule without weekdays has no
  // run, whereas a daily one without them runs every day.
  for (const schedule of [
    { type: 'once', at: 5 },
    cron('0 0 30 2 *', 'UTC'),
    daily('25:00'),
    { type: 'weekly', time: '09:00', weekdays: [] },
    { type: 'limit_reset' },
    every(1e-9),
    every(0),
    every(-5),
    { type: 'once', at: 9e15 },
    cron('0 9 * * *', 'Nowhere/Nope'),
  ]) {
    expect(nextRunAfter(schedule, start, 'UTC')).toBeNull();
  }
  // Unlike the zone of a cron schedule, this one is not checked beforehand. nextRunAfter catches
  // the RangeError that it causes.
  expect(nextRunAfter(daily('09:00'), start, 'Nowhere/Nope')).toBeNull();
});

// The intervals 4.9 and 1441 lie just outside the allowed 5 to 1440 minutes. Names with the prefix
// come from the checks of Input, the others from createScheduleError.
test.each<[string, object]>([
  ['schedule.type', { type: 'limit_reset' }],
  ['schedule.type', []],
  ['schedule.everyMinutes', every(4.9)],
  ['schedule.everyMinutes', every(1441)],
  ['schedule.anchorAt', { ...every(5), anchorAt: null }],
  ['weekdays', { ...every(5), weekdays: [1] }],
  ['schedule.at', { type: 'once', at: 9e15 }],
  ['time', daily('25:00')],
  ['expression', cron('0 9 * *', 'UTC')],
  ['timeZone', cron('0 9 * * *', 'Nowhere/Nope')],
])('names the field %s of the wrong schedule %j', (field, schedule) => {
  expect(() => readSchedule(schedule, 0)).toThrow(expect.objectContaining({ field }));
});

test('an interval cannot begin in the future', () => {
  // An anchor of 9 would itself be the first run after 7, because floor((7 - 9) / 300000) + 1 is 0
  // intervals. Lowered to 7, it puts the first run five minutes later.
  expect(readSchedule({ ...every(5), anchorAt: 9 }, 7)).toEqual({ ...every(5), anchorAt: 7 });
});
