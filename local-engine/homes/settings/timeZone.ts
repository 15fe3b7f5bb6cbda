import { asPerson, type Workspace } from '../../context';
import { wallTime } from '../routines/wallTime';

export function isTimeZone(zone: string): boolean {
  try {
    return zone.length <= 64 && Boolean(new Intl.DateTimeFormat('en-US', { timeZone: zone }));
  } catch {
    return false;
  }
}

const readZone = ({ db, person }: Workspace): string | null => {
  const sql = 'SELECT timeZone FROM accounts WHERE id = ?';
  return db.first<{ timeZone: string | null }>(sql, person)?.timeZone ?? null;
};

/** Where the person lives, as far as their page has told it: the engine may stand elsewhere. */
export const timeZoneOf = (w: Workspace): string =>
  readZone(w) ?? Intl.DateTimeFormat().resolvedOptions().timeZone;

/** For what all people of a home share: there its days are those of the owner. */
export const homeZoneOf = (w: Workspace): string => timeZoneOf(asPerson(w, null));

/** As 2026-12-31 and 23:59, where the user lives. */
export function momentOf(w: Workspace, at: number): [day: string, time: string] {
  const local = new Date(wallTime(at, timeZoneOf(w))).toISOString();
  return [local.slice(0, 10), local.slice(11, 16)];
}

/** Remembers what a page tells, for the time when none is open. */
export function hearTimeZone(w: Workspace, told: string | undefined): void {
  if (!told || told === readZone(w) || !isTimeZone(told)) return;
  const sql = 'UPDATE accounts SET timeZone = ? WHERE id = ?';
  w.db.attempt(() => w.db.run(sql, told, w.person));
}
