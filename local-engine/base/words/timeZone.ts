import { asPerson, type Workspace } from '../../context';
import type { Database } from '../database/database';
import { wallTime } from './wallTime';

export function isTimeZone(zone: string): boolean {
  try {
    return zone.length <= 64 && Boolean(new Intl.DateTimeFormat('en-US', { timeZone: zone }));
  } catch {
    return false;
  }
}

const readZone = (db: Database, account: string): string | null => {
  const sql = 'SELECT timeZone FROM accounts WHERE id = ?';
  return db.first<{ timeZone: string | null }>(sql, account)?.timeZone ?? null;
};

/** Where somebody lives, as far as their page has told it: the engine may stand elsewhere. */
export const zoneOfAccount = (db: Database, account: string): string =>
  readZone(db, account) ?? Intl.DateTimeFormat().resolvedOptions().timeZone;

export const timeZoneOf = ({ db, person }: Workspace): string => zoneOfAccount(db, person);

/** For what all people of a home share: there its days are those of the owner. */
export const homeZoneOf = (w: Workspace): string => timeZoneOf(asPerson(w, null));

/** As 2026-12-31 and 23:59, where the user lives. */
export function momentOf(w: Workspace, at: number): [day: string, time: string] {
  const local = new Date(wallTime(at, timeZoneOf(w))).toISOString();
  return [local.slice(0, 10), local.slice(11, 16)];
}

/** Remembers what a page tells, for the time when none is open. */
export function hearTimeZone(w: Workspace, told: string | undefined): void {
  if (!told || told === readZone(w.db, w.person) || !isTimeZone(told)) return;
  const sql = 'UPDATE accounts SET timeZone = ? WHERE id = ?';
  w.db.attempt(() => w.db.run(sql, told, w.person));
}
