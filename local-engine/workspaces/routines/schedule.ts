import { parseCron } from '../../../src/engine/parseCron';
import { fromWallTime, wallTime } from '../../base/texts/wallTime';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;
/** How far ahead to search for the next run. Two leap days can be eight years apart. */
const SEARCH_RANGE = 8 * 366 * DAY;

export type Schedule = Record<string, unknown>;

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
  const [, hour, minute] = /^([01]?\d|2[0-3]):([0-5]\d)$/.exec(String(schedule.time)) ?? [];
  if (hour === undefined) return null;
  const chosen = weekdaysIn(schedule);
  const week = chosen.length > 0 || schedule.type === 'weekly' ? chosen : range(0, 6);
  const fields: Fields = [[Number(minute)], [Number(hour)], range(1, 31), range(1, 12), week];
  return findNextMatch(fields, timeZone, after);
}

/**
 * `timeZone` applies to daily and weekly schedules. Cron schedules name their own time zone, or
 * use UTC.
 */
export function nextRunAfter(schedule: Schedule, after: number, timeZone: string): number | null {
  switch (schedule.type) {
    case 'once':
      return Number(schedule.at) > after ? Number(schedule.at) : null;
    case 'daily':
    case 'weekly':
      return findNextTimeOfDay(schedule, timeZone, after);
    case 'interval': {
      const every = Number(schedule.everyMinutes) * MINUTE;
      const anchor = Number(schedule.anchorAt);
      return anchor + (Math.floor((after - anchor) / every) + 1) * every;
    }
    case 'cron': {
      const fields = parseCron(String(schedule.expression)) as Fields | null;
      return fields && findNextMatch(fields, String(schedule.timeZone ?? 'UTC'), after);
    }
    default:
      return null;
  }
}
