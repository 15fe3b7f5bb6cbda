/*
 * Checks how messages become schedules, and which ones must be left alone. The tables pair a
 * message with its expected result, and the current time is fixed at 5 ms, so one-time and
 * interval schedules can be compared exactly.
 */
import { expect, test } from 'vitest';
import { parseRescheduleIntent, parseRoutineIntent } from './routineIntents';

const daily = (time: string) => ({ type: 'daily', time });
const weekly = (time: string, ...weekdays: number[]) => ({ type: 'weekly', time, weekdays });
/**
 * Counted from that fixed time: two minutes give 5 + 120000 = 120005.
 */
const inMinutes = (minutes: number) => ({ type: 'once', at: 5 + minutes * 60_000 });
const every = (everyMinutes: number) => ({ type: 'interval', everyMinutes, anchorAt: 5 });

// The task is what remains without the time, with a capital first letter, or empty if nothing
// remains. The part of the day decides an open hour: evening at 8 is 20:00, night at 2 stays
// 02:00. A weekend without a time gets 10:00.
test.each([
  ['Every morning at 8 give me a summary', daily('08:00'), 'Give me a summary'],
  [
    'Remind me every Monday at 9:30 to water the plants',
    weekly('09:30', 1),
    'Remind me to water the plants',
  ],
  ['Each evening at 8, a table', daily('20:00'), 'A table'],
  ['every night at 2', daily('02:00'), ''],
  [
    'Count the files every working day at 5 pm.',
    weekly('17:00', 1, 2, 3, 4, 5),
    'Count the files.',
  ],
  ['Every Monday at seven in the evening call mum', weekly('19:00', 1), 'Call mum'],
  ['каждый день в семь вечера: таблица', daily('19:00'), 'Таблица'],
  ['every day at 12 am', daily('00:00'), ''],
  ['every weekend', weekly('10:00', 0, 6), ''],
  ['Look every 30 minutes', every(30), 'Look'],
  ['every 2 hours: steps', every(120), 'Steps'],
  ['Каждое утро в 8 присылай сводку', daily('08:00'), 'Присылай сводку'],
  ['Присылай таблицу каждую пятницу в 6 вечера', weekly('18:00', 5), 'Присылай таблицу'],
  ['каждые 15 минут', every(15), ''],
  ['Remind me in 2 minutes to drink tea', inMinutes(2), 'Remind me to drink tea'],
  ['Remind me to call mum in an hour.', inMinutes(60), 'Remind me to call mum.'],
  ['Через 20 минут напомни мне про пирог', inMinutes(20), 'Напомни мне про пирог'],
])('parses the schedule and the task from “%s”', (text, schedule, task) => {
  expect(parseRoutineIntent(text, 5)).toEqual({ schedule, task });
});

// Near misses: “every” without a time or inside “everybody”, an hour that does not exist, and a
// delay without a wish to be reminded.
test.each([
  'Every page needs a title',
  'every minute',
  'I teach Monday at 8',
  'Tell everybody at 8',
  'every day at 30',
  'Write the page in 5 minutes',
])('finds no schedule in “%s”', (text) => expect(parseRoutineIntent(text, 5)).toBeNull());

// A bare hour is read in the light of the known time: 8 becomes 20:00 for a routine at 19:00.
test.each([
  ['move it to 10', daily('08:00'), daily('10:00')],
  ['Please move the table to 9:30.', weekly('08:00', 6), weekly('09:30', 6)],
  ['Move it to 8', daily('19:00'), daily('20:00')],
  ['change the time to every Friday at 6 pm', daily('08:00'), weekly('18:00', 5)],
  ['перенеси её на 10 утра', daily('08:00'), daily('10:00')],
  ['Move it to 30', daily('08:00'), null],
  ['Move it to 10', every(30), null],
])('changes a schedule as asked by “%s”', (text, known, expected) => {
  // The null rows also prove that the request was recognised: an unrecognised one would give
  // undefined here, which toEqual tells apart from null.
  expect(parseRescheduleIntent(text, 5)?.changeSchedule(known)).toEqual(expected);
});

test.each(['Move the sofa to the garden', 'Change 5 to 10 apples', 'I move to 10 Downing Street'])(
  'finds no request to reschedule in “%s”',
  (text) => expect(parseRescheduleIntent(text, 5)).toBeNull(),
);
