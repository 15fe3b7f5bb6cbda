/*
 * Computes the list of copies from the clock, the time zone and the recorded restores. A restore
 * accepts only an id that this list holds at that moment, then records its own time, which yields
 * a further `pre_rollback` entry.
 */
import { notFound } from '../../base/http/refusal';
import { timeZoneOf } from '../../base/words/timeZone';
import { firstMomentOf, wallTime } from '../../base/words/wallTime';
import type { Workspace } from '../../context';
import type { Played } from './playedComputers';

const HOUR = 3600_000;
const DAY = 24 * HOUR;
const KEPT_DAYS = 7;
const NIGHT = 3 * HOUR;

/** One of each night, and one of every state that a restore has replaced. */
export function listCopies(w: Workspace, { startedAt, restoredAt }: Played) {
  const now = w.clock.now();
  const zone = timeZoneOf(w);
  const today = Math.floor(wallTime(now, zone) / DAY) * DAY;
  // One night more than the days kept: at 01:00 today's 03:00 is still ahead and is filtered out,
  // while the one seven days back is just young enough to stay.
  const nights = Array.from({ length: KEPT_DAYS + 1 }, (_, days) =>
    firstMomentOf(today - days * DAY + NIGHT, zone),
  );
  const copy = (kind: 'daily' | 'pre_rollback') => (createdAt: number) => ({
    snapshotId: `${kind === 'daily' ? kind : 'pre-rollback'}-${createdAt}`,
    createdAt,
    kind,
  });
  return [
    ...nights.filter((at) => at >= startedAt && at <= now).map(copy('daily')),
    ...restoredAt.map(copy('pre_rollback')),
  ].filter(({ createdAt }) => createdAt > now - KEPT_DAYS * DAY);
}

export function restoreCopy(w: Workspace, computer: Played, snapshotId: string): void {
  if (!listCopies(w, computer).some((copy) => copy.snapshotId === snapshotId)) {
    throw notFound('copy');
  }
  computer.restoredAt.push(w.clock.now());
  w.playedComputers.wake(computer);
}
