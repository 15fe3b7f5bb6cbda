import { findCronError, parseCron } from '../../../src/engine/parseCron';
import { isUsableTime, MAX_TIME } from '../../../src/i18n/isUsableTime';
import { ApiError } from '../../base/http/apiError';
import { asFields, Input } from '../../base/http/input';
import { isTimeZone } from '../../base/texts/timeZone';
import { fromWallTime, wallTime } from '../../base/texts/wallTime';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;
/** How far ahead to search for the next run. Two leap days can be eight years apart. */
const SEARCH_RANGE = 8 * 366 * DAY;

export type Schedule = Record<string, unknown>;

/** In minutes. */
const [MIN_INTERVAL, MAX_INTERVAL] = [5, 1440];
const KINDS = ['once', 'daily', 'weekly', 'interval', 'cron'] as const;
const TIME_OF_DAY = /^([01]?\d|2[0-3]):([0-5]\d)$/;

export const createScheduleError = (field: string, text: string) =>
  new ApiError(400, 'bad_schedule', text, field);

/**
 * Reads a schedule that comes from outside: from a page, a bot, a card, a file or a backup. Throws
 * if the engine could not follow it. Whether it still has a run ahead is another question.
 */
export function readSchedule(value: unknown, now: number): Schedule {
  const input = new Input(asFields(value), 'schedule.');
  const schedule = { ...input.fields };
  switch (input.oneOf('type', KINDS)) {
    case 'once':
      input.number('at', 0, MAX_TIME);
      break;
    case 'daily':
    case 'weekly':
      if (!TIME_OF_DAY.test(input.text('time'))) {
        throw createScheduleError('time', 'The time must look like 09:30.');
      }
      break;
    case 'interval': {
      input.number('everyMinutes', MIN_INTERVAL, MAX_INTERVAL);
      // If the client's clock is fast, an anchor in the future would start the first run at once.
      schedule.anchorAt = Math.min(input.number('anchorAt'), now);
      const part = ['window', 'endsAt', 'weekdays'].find((field) => input.has(field));
      if (part) {
        const text = 'An interval cannot be limited here. Use a cron expression.';
        throw createScheduleError(part, text);
      }
      break;
    }
    case 'cron': {
      const fault = findCronError(input.text('expression'));
      if (fault) throw createScheduleError('expression', fault);
      if (!isTimeZone(input.optionalText('timeZone') ?? 'UTC')) {
        throw createScheduleError('timeZone', 'This time zone does not exist.');
      }
    }
  }
  return schedule;
}

/** Whether a stored schedule follows the rules. Earlier versions stored some without a check. */
export function isUsableSchedule(schedule: Schedule): boolean {
  try {
    readSchedule(schedule, 0);
    return true;
  } catch {
    return false;
  }
}

export const range = (from: number, to: number): number[] =>
  Array.from({ length: to - from + 1 }, (_, index) => from + index);

type Fields = [
  minutes: number[],
  hours: number[],
  days: number[],
  months: number[],
  week: number[],
];

/**
 * If both the days of the month and the weekdays are restricted, a day needs to match only one of
 * them, as in cron.
 */
function matchesDay([, , days, months, week]: Fields, wall: number): boolean {
  const day = new Date(wall);
  if (!months.includes(day.getUTCMonth() + 1)) return false;
  const isInMonth = days.includes(day.getUTCDate());
  const isInWeek = week.some((weekday) => weekday % 7 === day.getUTCDay());
  const isUnrestricted =
    days.length === 31 || new Set(week.map((weekday) => weekday % 7)).size === 7;
  return isUnrestricted ? isInMonth && isInWeek : isInMonth || isInWeek;
}

function findNextMatch(fields: Fields, timeZone: string, after: number): number | null {
  const [minutes, hours] = fields;
  // A schedule for every hour also runs in the hour that occurs twice when the clocks go back.
  const nextHour = hours.length === 24 ? range(1, 60) : [];
  const withinHour = nextHour
    .map((minute) => Math.floor(after / MINUTE + minute) * MINUTE)
    .find((at) => {
      const wall = wallTime(at, timeZone);
      return minutes.includes(new Date(wall).getUTCMinutes()) && matchesDay(fields, wall);
    });
  if (withinHour) return withinHour;

  const now = wallTime(after, timeZone);
  const today = Math.floor(now / DAY) * DAY;
  for (let day = today; day < today + SEARCH_RANGE; day += DAY) {
    if (!matchesDay(fields, day)) continue;
    for (const hour of hours) {
      for (const minute of minutes) {
        const wall = day + hour * HOUR + minute * MINUTE;
        const at = wall > now ? fromWallTime(wall, timeZone) : 0;
        if (at > after) return at;
      }
    }
  }
  return null;
}

const weekdaysIn = ({ weekdays }: Schedule): number[] =>
  Array.isArray(weekdays) ? weekdays.filter((day) => range(0, 6).includes(day)) : [];

function findNextTimeOfDay(schedule: Schedule, timeZone: string, after: number): number | null {
  const [, hour, minute] = TIME_OF_DAY.exec(String(schedule.time)) ?? [];
  if (hour === undefined) return null;
  const chosen = weekdaysIn(schedule);
  const week = chosen.length > 0 || schedule.type === 'weekly' ? chosen : range(0, 6);
  const fields: Fields = [[Number(minute)], [Number(hour)], range(1, 31), range(1, 12), week];
  return findNextMatch(fields, timeZone, after);
}

/**
 * Returns a time later than `after`, or null. `timeZone` applies to daily and weekly schedules.
 * Cron schedules name their own time zone, or use UTC.
 */
export function nextRunAfter(schedule: Schedule, after: number, timeZone: string): number | null {
  try {
    const next = findNextRun(schedule, after, timeZone);
    return isUsableTime(next) && next > after ? next : null;
  } catch (error) {
    // This is how JavaScript reports a time zone that does not exist.
    if (error instanceof RangeError) return null;
    throw error;
  }
}

function findNextRun(schedule: Schedule, after: number, timeZone: string): number | null {
  switch (schedule.type) {
    case 'once':
      return Number(schedule.at);
    case 'daily':
    case 'weekly':
      return findNextTimeOfDay(schedule, timeZone, after);
    case 'interval': {
      const every = Number(schedule.everyMinutes) * MINUTE;
      // Very short intervals would make the search for a missed run endless.
      if (!(every >= MIN_INTERVAL * MINUTE)) return null;
      const anchor = Number(schedule.anchorAt);
      return anchor + (Math.floor((after - anchor) / every) + 1) * every;
    }
    case 'cron': {
      const fields = parseCron(String(schedule.expression)) as Fields | null;
      const zone = String(schedule.timeZone ?? 'UTC');
      return fields && isTimeZone(zone) ? findNextMatch(fields, zone, after) : null;
    }
    default:
      return null;
  }
}
