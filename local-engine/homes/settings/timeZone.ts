import type { Workspace } from '../../context';

export function isTimeZone(zone: string): boolean {
  try {
    return zone.length <= 64 && Boolean(new Intl.DateTimeFormat('en-US', { timeZone: zone }));
  } catch {
    return false;
  }
}

const readZone = (w: Workspace): string | null => {
  const sql = 'SELECT timeZone FROM accounts WHERE id = ?';
  return w.db.first<{ timeZone: string | null }>(sql, w.person)?.timeZone ?? null;
};

/** Where the person lives, as far as their page has told it: the engine may stand elsewhere. */
export const timeZoneOf = (w: Workspace): string =>
  readZone(w) ?? Intl.DateTimeFormat().resolvedOptions().timeZone;

/** Remembers what a page tells, for the time when none is open. */
export function hearTimeZone(w: Workspace, told: string | undefined): void {
  if (!told || told === readZone(w) || !isTimeZone(told)) return;
  const sql = 'UPDATE accounts SET timeZone = ? WHERE id = ?';
  w.db.attempt(() => w.db.run(sql, told, w.person));
}
