/** When a routine runs next. */

import { parseCron } from '../../../src/engine/parseCron';
import { firstMomentOf, wallTime } from '../../base/words/wallTime';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;
/** From one leap day to the next it can take eight years. */
const LOOKS_AHEAD = 8 * 366 * DAY;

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

/** Whether a day fits. Where both its number and its weekday are chosen, one of them is enough. */
function fitsDay([, , days, months, week]: Fields, wall: number): boolean {
  const day = new Date(wall);
  if (!months.includes(day.getUTCMonth() + 1)) return false;
  const isInMonth = days.includes(day.getUTCDate());
  const isInWeek = week.some((weekday) => weekday % 7 === day.getUTCDay());
  const isFree = days.length === 31 || new Set(week.map((weekday) => weekday % 7)).size === 7;
  return isFree ? isInMonth && isInWeek : isInMonth || isInWeek;
}

function nextFit(fields: Fields, timeZone: string, after: number): number | null {
  const [minutes, hours] = fields;
  // What comes in every hour is a rhythm: it also goes on in an hour that the clocks show twice.
  const nextHour = hours.length === 24 ? range(1, 60) : [];
  const soon = nextHour
    .map((minute) => Math.floor(after / MINUTE + minute) * MINUTE)
    .find((at) => {
      const wall = wallTime(at, timeZone);
      return minutes.includes(new Date(wall).getUTCMinutes()) && fitsDay(fields, wall);
    });
  if (soon) return soon;

  const now = wallTime(after, timeZone);
  const today = Math.floor(now / DAY) * DAY;
  for (let day = today; day < today + LOOKS_AHEAD; day += DAY) {
    if (!fitsDay(fields, day)) continue;
    for (const hour of hours) {
      for (const minute of minutes) {
        const wall = day + hour * HOUR + minute * MINUTE;
        const at = wall > now ? firstMomentOf(wall, timeZone) : 0;
        if (at > after) return at;
      }
    }
  }
  return null;
}

const weekdaysIn = ({ weekdays }: Schedule): number[] =>
  Array.isArray(weekdays) ? weekdays.filter((day) => range(0, 6).includes(day)) : [];

function nextAtTime(schedule: Schedule, timeZone: string, after: number): number | null {
  const [, hour, minute] = /^([01]?\d|2[0-3]):([0-5]\d)$/.exec(String(schedule.time)) ?? [];
  if (hour === undefined) return null;
  const chosen = weekdaysIn(schedule);
  const week = chosen.length > 0 || schedule.type === 'weekly' ? chosen : range(0, 6);
  const fields: Fields = [[Number(minute)], [Number(hour)], range(1, 31), range(1, 12), week];
  return nextFit(fields, timeZone, after);
}

/** Times of day are meant in the given zone, unless the schedule names one. */
export function nextRunAfter(schedule: Schedule, after: number, timeZone: string): number | null {
  switch (schedule.type) {
    case 'once':
      return Number(schedule.at) > after ? Number(schedule.at) : null;
    case 'daily':
    case 'weekly':
      return nextAtTime(schedule, timeZone, after);
    case 'interval': {
      const every = Number(schedule.everyMinutes) * MINUTE;
      const anchor = Number(schedule.anchorAt);
      return anchor + (Math.floor((after - anchor) / every) + 1) * every;
    }
    case 'cron': {
      const fields = parseCron(String(schedule.expression)) as Fields | null;
      return fields && nextFit(fields, String(schedule.timeZone ?? 'UTC'), after);
    }
    default:
      return null;
  }
}
