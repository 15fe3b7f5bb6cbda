/*
 * Covers the way from a stored routine to the editor's values and back to the fields of a request.
 * A fixed now makes the time-based defaults predictable. New routines are tested through a helper
 * that supplies valid input, so each row states only what differs. The tests of stored routines
 * check that a schedule survives until it is edited, and the last table which schedules can't be
 * edited at all.
 */
import { describe, expect, it } from 'vitest';
import type { Routine } from '../../../engine/records/types';
import {
  createRoutineForm,
  isReadOnlySchedule,
  type RoutineForm,
  toggleWeekday,
  validateRoutineForm,
} from './routineForm';

const now = new Date(2027, 0, 4, 8, 30).getTime();

/**
 * The bot and the disabled state differ from what a new routine would get in these tests, which
 * proves that the form takes them from the record.
 */
const routine = (schedule: Routine['schedule']): Routine => ({
  id: 'r',
  name: 'News',
  prompt: 'Look',
  botId: 'b',
  enabled: false,
  schedule,
  nextRunAt: null,
  updatedAt: 0,
});

/**
 * The padding is deliberate: the expected fields contain both texts trimmed.
 */
const filled = { name: ' News ', prompt: ' Look ' };
/**
 * Later spreads win, so a row can override the filled texts as well as the defaults. The null
 * stands for no stored routine.
 */
const validate = (form: Partial<RoutineForm>) =>
  validateRoutineForm({ ...createRoutineForm(null, 'b', now), ...filled, ...form }, null, now);

describe('a new routine', () => {
  // Weekdays come out sorted, and a one-time schedule defaults to an hour after now. A cron
  // expression is trimmed at its ends but keeps the double space inside.
  it.each<[Partial<RoutineForm>, object]>([
    [{}, { type: 'daily', time: '09:00' }],
    [
      { kind: 'weekly', weekdays: [5, 1, 0] },
      { type: 'weekly', time: '09:00', weekdays: [0, 1, 5] },
    ],
    [
      { kind: 'interval', everyMinutes: '7' },
      { type: 'interval', everyMinutes: 7, anchorAt: now },
    ],
    [{ kind: 'once' }, { type: 'once', at: now + 3600_000 }],
    [
      { kind: 'cron', expression: ' 0  9 * * MON ', timeZone: ' Nowhere ' },
      { type: 'cron', expression: '0  9 * * MON', timeZone: 'Nowhere' },
    ],
  ])('creates the schedule for the input %j', (form, schedule) => {
    const fields = { name: 'News', prompt: 'Look', botId: 'b', enabled: true, schedule };
    // Comparing the JSON text also fixes the order of the keys, which toEqual would ignore.
    expect(JSON.stringify(validate(form))).toBe(JSON.stringify({ fields }));
  });

  // 4 and 1441 lie just outside the limits of the interval input, 5 and 1440, and 60.5 shows that
  // only whole minutes pass.
  it.each<[Partial<RoutineForm>, RegExp]>([
    [{ name: ' ' }, /название и задачу/],
    [{ prompt: '' }, /название и задачу/],
    [{ kind: 'weekly', weekdays: [] }, /день недели/],
    [{ kind: 'cron', expression: '0 9 * *' }, /Cron/],
    [{ kind: 'cron', timeZone: ' ' }, /Cron/],
    [{ kind: 'interval', everyMinutes: '4' }, /Проверьте/],
    [{ kind: 'interval', everyMinutes: '1441' }, /Проверьте/],
    [{ kind: 'interval', everyMinutes: '60.5' }, /Проверьте/],
    [{ kind: 'interval', everyMinutes: '' }, /Проверьте/],
    [{ kind: 'once', once: '' }, /Проверьте/],
  ])('rejects the input %j', (form, problem) => {
    expect(validate(form)).toEqual({ problem: expect.stringMatching(problem) });
  });
});

it('selects Monday to Friday at first, and toggles single days', () => {
  const days = createRoutineForm(null, 'b', now).weekdays;
  expect(days).toEqual([1, 2, 3, 4, 5]);
  // 6 is added, 1 and 3 are removed, and the second 6 takes the first one out again.
  expect([6, 1, 3, 6].reduce(toggleWeekday, days)).toEqual([2, 4, 5]);
});

describe('a stored routine', () => {
  // A daily schedule with a list of weekdays opens as weekly, even if the list is empty, but all
  // seven days count as daily. An interval of 3000 minutes is capped at 1440, a missing time
  // becomes 09:00, and a type without a tab falls back to daily.
  it.each([
    [
      { type: 'daily', time: '07:15' },
      { kind: 'daily', time: '07:15' },
    ],
    [
      { type: 'daily', time: '07:15', weekdays: [1, 3] },
      { kind: 'weekly', weekdays: [1, 3] },
    ],
    [
      { type: 'daily', time: '07:15', weekdays: [] },
      { kind: 'weekly', weekdays: [] },
    ],
    [
      { type: 'daily', weekdays: [0, 1, 2, 3, 4, 5, 6] },
      { kind: 'daily', time: '09:00' },
    ],
    [
      { type: 'interval', everyMinutes: 3000 },
      { kind: 'interval', everyMinutes: '1440' },
    ],
    [
      { type: 'once', at: now },
      { kind: 'once', once: '2027-01-04T08:30' },
    ],
    [{ type: 'limit_reset' }, { kind: 'daily' }],
  ])('fills the form from the schedule %j', (schedule, form) => {
    expect(createRoutineForm(routine(schedule), 'other', now)).toMatchObject({
      ...form,
      name: 'News',
      botId: 'b',
      enabled: false,
    });
  });

  it('keeps its schedule until the schedule is edited', () => {
    // A schedule without days would fail validation, so it shows that an untouched one is neither
    // checked nor sent: the fields have no schedule key.
    const stored = routine({ type: 'daily', time: '07:15', weekdays: [] });
    const form = { ...createRoutineForm(stored, 'b', now), name: 'Other' };
    const fields = { name: 'Other', prompt: 'Look', botId: 'b', enabled: false };
    expect(validateRoutineForm(form, stored, now)).toEqual({ fields });
    expect(validateRoutineForm({ ...form, isScheduleTouched: true }, stored, now)).toHaveProperty(
      'problem',
    );

    // A read-only schedule stays out of the fields even when the form is marked as touched and
    // holds a valid day.
    const limited = routine({ type: 'limit_reset' });
    const touched = { ...form, isScheduleTouched: true, weekdays: [1] };
    expect(validateRoutineForm(touched, limited, now)).toEqual({ fields });
  });

  it('keeps the start time of an interval', () => {
    // An anchor of 7 can't be confused with now. Replacing it on save would shift the later runs
    // of the interval.
    const stored = routine({ type: 'interval', everyMinutes: 60, anchorAt: 7 });
    const form = { ...createRoutineForm(stored, 'b', now), isScheduleTouched: true };
    expect(validateRoutineForm(form, stored, now)).toMatchObject({
      fields: { schedule: { anchorAt: 7 } },
    });
  });
});

// An interval with a window, an end or weekdays is read-only, since the form has no inputs for
// them. An end of 0 counts as set, while null and an empty list count as absent. A missing type is
// read-only too.
it.each([
  [{ type: 'interval', everyMinutes: 60, window: { start: '09:00' } }, true],
  [{ type: 'interval', everyMinutes: 60, endsAt: 0 }, true],
  [{ type: 'interval', everyMinutes: 60, weekdays: [1] }, true],
  [{ type: 'interval', everyMinutes: 60, weekdays: [], endsAt: null }, false],
  [{ type: 'daily', weekdays: [1] }, false],
  [{ type: 'limit_reset' }, true],
  [{}, true],
])('the schedule %j is read-only: %s', (schedule, isReadOnly) => {
  expect(isReadOnlySchedule(schedule)).toBe(isReadOnly);
});
