import { isUsableTime } from '../../../src/i18n/isUsableTime';
import { asPerson, type Workspace } from '../../context';
import type { Database } from '../database/database';
import { getFormat, wallTime } from './wallTime';

export function isTimeZone(zone: string): boolean {
  try {
    return zone.length <= 64 && Boolean(getFormat(zone));
  } catch {
    return false;
  }
}

const readTimeZone = (db: Database, account: string): string | null => {
  const sql = 'SELECT timeZone FROM accounts WHERE id = ?';
  return db.first<{ timeZone: string | null }>(sql, account)?.timeZone ?? null;
};

/** Returns the time zone that the person's browser last reported. The engine's own may differ. */
export const timeZoneOfAccount = (db: Database, account: string): string =>
  readTimeZone(db, account) ?? Intl.DateTimeFormat().resolvedOptions().timeZone;

export const timeZoneOf = ({ db, person }: Workspace): string => timeZoneOfAccount(db, person);

/**
 * Returns the owner's time zone. It decides when a day begins for everything that the people of a
 * workspace share.
 */
export const workspaceTimeZoneOf = (w: Workspace): string => timeZoneOf(asPerson(w, null));

/**
 * Returns day and time in a time zone, such as 2026-12-31 and 23:59. An impossible time gives the
 * same as 0, which means that the time is unknown.
 */
export function dateTimeIn(timeZone: string, at: number): [day: string, time: string] {
  const local = new Date(wallTime(isUsableTime(at) ? at : 0, timeZone)).toISOString();
  return [local.slice(0, 10), local.slice(11, 16)];
}

/** Returns day and time in the person's time zone. */
export const localDateTimeOf = (w: Workspace, at: number): [day: string, time: string] =>
  dateTimeIn(timeZoneOf(w), at);

/** Stores the time zone of a page, for work that runs while no page is open. */
export function saveTimeZone(w: Workspace, reported: string | undefined): void {
  if (!reported || reported === readTimeZone(w.db, w.person) || !isTimeZone(reported)) return;
  const sql = 'UPDATE accounts SET timeZone = ? WHERE id = ?';
  w.db.attempt(() => w.db.run(sql, reported, w.person));
}
