/** Days begin at midnight in the user's time zone. */

import { fromWallTime, wallTime } from './wallTime';

export function startOfDay(at: number, timeZone: string, daysLater = 0): number {
  const now = new Date(wallTime(at, timeZone));
  const day = Date.UTC(now.getUTCFullYear(), now.getUTCMonth(), now.getUTCDate() + daysLater);
  return fromWallTime(day, timeZone);
}

/** Weeks begin on Monday. */
export function startOfWeek(at: number, timeZone: string): number {
  const day = new Date(wallTime(at, timeZone)).getUTCDay();
  return startOfDay(at, timeZone, -((day + 6) % 7));
}

export function startOfMonth(at: number, timeZone: string, monthsLater = 0): number {
  const now = new Date(wallTime(at, timeZone));
  return fromWallTime(Date.UTC(now.getUTCFullYear(), now.getUTCMonth() + monthsLater), timeZone);
}

/** Returns the start of a day that is written as 2026-12-31, or null for any other text. */
export function parseDay(text: string, timeZone: string): number | null {
  const [, year, month, day] = /^(\d{4})-(\d\d)-(\d\d)$/.exec(text) ?? [];
  const wall = Date.UTC(Number(year), Number(month) - 1, Number(day));
  return new Date(wall).getUTCDate() === Number(day) ? fromWallTime(wall, timeZone) : null;
}
