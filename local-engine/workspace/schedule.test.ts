/*
 * Checks nextRunAfter against fixed moments: each row gives a schedule, the moment to start from
 * and the time expected next. Two further tests cover schedules that yield null and expressions
 * that parseCron refuses.
 */
import { expect, test } from 'vitest';
import { nextRunAfter, parseCron } from './schedule';

const at = (text: string) => Date.parse(text);
const cron = (expression: string, timeZone: string) => ({ type: 'cron', expression, timeZone });

// 1 January 2027 is a Friday, so the weekday after it is Monday the 4th. In Berlin 00:30Z and
// 01:30Z on 31 October both read 02:30, so the next run falls on 1 November.
test.each([
  ['weekday mornings', cron('0 9 * * 1-5', 'UTC'), '2027-01-01T09:00Z', '2027-01-04T09:00Z'],
  ['its own time zone', cron('0 9 * * *', 'Asia/Tokyo'), '2027-01-01T12:00Z', '2027-01-02T00:00Z'],
  ['Sunday as seven', cron('30 8 * * 7', 'UTC'), '2027-01-01T00:00Z', '2027-01-03T08:30Z'],
  ['a day or a weekday', cron('0 0 13 * 5', 'UTC'), '2027-01-09T00:00Z', '2027-01-13T00:00Z'],
  ['a leap day', cron('0 0 29 2 *', 'UTC'), '2027-01-01T00:00Z', '2028-02-29T00:00Z'],
  [
    'the hour that comes twice, once',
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
  ['once', { type: 'once', at: at('2027-01-02T00:00Z') }, '2027-01-01T00:00Z', '2027-01-02T00:00Z'],
])('%s', (_, schedule, after, next) => {
  // A null becomes the start of 1970, which equals none of the expected times.
  expect(new Date(nextRunAfter(schedule, at(after)) ?? 0)).toEqual(new Date(next));
});

test('knows what never comes', () => {
  expect(nextRunAfter({ type: 'once', at: 5 }, 10)).toBeNull();
  // No year has this day, so the search runs to its end.
  expect(nextRunAfter(cron('0 0 30 2 *', 'UTC'), at('2027-01-01T00:00Z'))).toBeNull();
  expect(nextRunAfter({ type: 'limit_reset' }, 0)).toBeNull();
});

test.each(['0 9 * *', '60 * * * *', '0 0 * * 5-1', '*/0 * * * *', '0 9 * * MON', '0 9 * * 1,'])(
  'refuses %s',
  (expression) => expect(parseCron(expression)).toBeNull(),
);
