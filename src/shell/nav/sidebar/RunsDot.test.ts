/*
 * Checks how automations and their runs are reduced to one status, with small tables of runs
 * instead of an engine.
 */
import { expect, it } from 'vitest';
import type { Routine, RoutineRun } from '../../../engine/records/types';
import { routinesStatusRollup } from './RunsDot';

/**
 * `at` is part of the id, so runs of one automation at different times stay distinct. `values`
 * comes last and can override the defaults.
 */
const run = (routineId: string, status: string, at: number, values: Partial<RoutineRun> = {}) => ({
  id: `${routineId}${at}`,
  routineId,
  routineName: '',
  status,
  scheduledFor: at,
  ...values,
});

// In the fifth case the failed run was scheduled for 1 but finished at 9, so it counts as later
// than the run queued for 5.
it.each([
  ['none without automations', [], [run('a', 'failed', 1)], 'none'],
  ['idle before the first run', ['a'], [], 'idle'],
  [
    'an error if one has failed while another is running',
    ['a', 'b'],
    [run('a', 'running', 2), run('b', 'missed', 1)],
    'error',
  ],
  [
    'idle if the latest run succeeded after a failure',
    ['a'],
    [run('a', 'success', 5), run('a', 'failed', 1)],
    'idle',
  ],
  [
    'an error if the run that ended last has failed',
    ['a'],
    [run('a', 'failed', 1, { finishedAt: 9 }), run('a', 'queued', 5)],
    'error',
  ],
  ['active if a run is waiting', ['a', 'b'], [run('b', 'waiting', 1)], 'active'],
])('summarizes the status of the automations: %s', (_case, routines, runs, status) => {
  const list = routines.map((id) => ({ id })) as Routine[];
  expect(routinesStatusRollup(list, runs)).toBe(status);
});
