/*
 * Computes the first run strictly after a given moment: day by day for daily and weekly schedules,
 * by arithmetic for intervals.
 */
import { type RoutineSchedule, weekdaysOf } from '../schedule';

const MINUTE = 60_000;

function nextAtTime(schedule: RoutineSchedule, after: number): number | null {
  const [hours, minutes] = String(schedule.time).split(':').map(Number);
  const days = schedule.type === 'weekly' ? weekdaysOf(schedule) : [0, 1, 2, 3, 4, 5, 6];
  // Eight days are tried, because today's run may be over: for Mondays at 08:00, seen on Monday at
  // 08:30, the match comes at ahead = 7.
  for (let ahead = 0; ahead <= 7; ahead += 1) {
    const day = new Date(after);
    day.setDate(day.getDate() + ahead);
    // An incomplete time gives NaN, which fails every comparison and ends in null.
    const at = day.setHours(hours ?? Number.NaN, minutes ?? Number.NaN, 0, 0);
    if (at > after && days.includes(day.getDay())) return at;
  }
  return null;
}

/** When a schedule that is being written would run first; null where only the engine can tell. */
export function nextRunOf(schedule: RoutineSchedule | null, after = Date.now()): number | null {
  switch (schedule?.type) {
    case 'daily':
    case 'weekly':
      return nextAtTime(schedule, after);
    case 'interval': {
      const every = Number(schedule.everyMinutes) * MINUTE;
      const anchor = Number(schedule.anchorAt);
      // With an hourly interval anchored at 00:15 and after at 08:30, 495 minutes hold 8 whole
      // steps, so the ninth is next, at 09:15.
      return anchor + (Math.floor((after - anchor) / every) + 1) * every;
    }
    case 'once':
      return Number(schedule.at) > after ? Number(schedule.at) : null;
    default:
      return null;
  }
}
