/*
 * Reduces the automations and their runs to one status. Only the latest run of each automation
 * counts, so a failure disappears from the result once a newer run exists.
 */
import { routineRunTime } from '../../../bots/automations/runs';
import type { Routine, RoutineRun } from '../../../engine/records/types';

export type RoutinesStatus = 'none' | 'idle' | 'active' | 'error';

const failed = ['failed', 'missed'];
const underWay = ['running', 'queued', 'waiting'];

/**
 * Returns the overall status of all automations. A failure has priority over a running
 * automation.
 */
export function routinesStatusRollup(routines: Routine[], runs: RoutineRun[]): RoutinesStatus {
  if (routines.length === 0) return 'none';
  const last = new Map<string, RoutineRun>();
  for (const run of runs) {
    const known = last.get(run.routineId);
    // The runs may come in any order. At equal times the one met first stays.
    if (!known || routineRunTime(run) > routineRunTime(known)) last.set(run.routineId, run);
  }
  // An automation without a run gives '', which is in neither list and so counts as idle. Runs of
  // automations that are not in routines are ignored.
  const statuses = routines.map(({ id }) => last.get(id)?.status ?? '');
  if (statuses.some((status) => failed.includes(status))) return 'error';
  return statuses.some((status) => underWay.includes(status)) ? 'active' : 'idle';
}
