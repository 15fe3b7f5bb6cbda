/** Days begin at midnight where the user lives. */

import { firstMomentOf, wallTime } from '../../base/words/wallTime';

export function startOfDay(at: number, timeZone: string, later = 0): number {
  const now = new Date(wallTime(at, timeZone));
  const day = Date.UTC(now.getUTCFullYear(), now.getUTCMonth(), now.getUTCDate() + later);
  return firstMomentOf(day, timeZone);
}

/** Weeks begin on Monday. */
export function startOfWeek(at: number, timeZone: string): number {
  const day = new Date(wallTime(at, timeZone)).getUTCDay();
  return startOfDay(at, timeZone, -((day + 6) % 7));
}

export function startOfMonth(at: number, timeZone: string, later = 0): number {
  const now = new Date(wallTime(at, timeZone));
  return firstMomentOf(Date.UTC(now.getUTCFullYear(), now.getUTCMonth() + later), timeZone);
}

/** The beginning of a day that is written as 2026-12-31; null for anything else. */
export function parseDay(text: string, timeZone: string): number | null {
  const [, year, month, day] = /^(\d{4})-(\d\d)-(\d\d)$/.exec(text) ?? [];
  const wall = Date.UTC(Number(year), Number(month) - 1, Number(day));
  return new Date(wall).getUTCDate() === Number(day) ? firstMomentOf(wall, timeZone) : null;
}
