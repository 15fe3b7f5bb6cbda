/*
 * Calculates the snapshots of a simulated computer anew on each call, from its start and restore
 * times. A restore is accepted only for an id in that list. It then records its own time, which
 * adds an entry to later lists, and restarts the computer.
 */
import { notFound } from '../../base/http/apiError';
import { timeZoneOf } from '../../base/texts/timeZone';
import { fromWallTime, wallTime } from '../../base/texts/wallTime';
import type { Workspace } from '../../context';
import type { SimulatedComputer } from './simulatedComputers';

const HOUR = 3600_000;
const DAY = 24 * HOUR;
const RETENTION_DAYS = 7;
const SNAPSHOT_TIME = 3 * HOUR;

/**
 * Returns the simulated snapshots: one for each night, and one for each state that a restore has
 * replaced.
 */
export function listSnapshots(w: Workspace, { startedAt, restoredAt }: SimulatedComputer) {
  const now = w.clock.now();
  const zone = timeZoneOf(w);
  const today = Math.floor(wallTime(now, zone) / DAY) * DAY;
  // One night more than the retention days, because 03:00 today may still be ahead. The filters
  // below drop future nights and those that are too old. Each night is converted separately, so it
  // stays at 03:00 local time when the clocks change.
  const nights = Array.from({ length: RETENTION_DAYS + 1 }, (_, days) =>
    fromWallTime(today - days * DAY + SNAPSHOT_TIME, zone),
  );
  // The id depends only on kind and time, so an id from an earlier list still matches when it is
  // restored.
  const makeSnapshot = (kind: 'daily' | 'pre_rollback') => (createdAt: number) => ({
    snapshotId: `${kind === 'daily' ? kind : 'pre-rollback'}-${createdAt}`,
    createdAt,
    kind,
  });
  return [
    ...nights.filter((at) => at >= startedAt && at <= now).map(makeSnapshot('daily')),
    ...restoredAt.map(makeSnapshot('pre_rollback')),
  ].filter(({ createdAt }) => createdAt > now - RETENTION_DAYS * DAY);
}

export function restoreSnapshot(
  w: Workspace,
  computer: SimulatedComputer,
  snapshotId: string,
): void {
  if (!listSnapshots(w, computer).some((copy) => copy.snapshotId === snapshotId)) {
    throw notFound('copy');
  }
  computer.restoredAt.push(w.clock.now());
  w.simulatedComputers.wake(computer);
}
