/*
 * Computes the new lists of routines and runs from one frame without changing the old ones, so the
 * caller can compare or store the result.
 */
import type { StreamFrame } from '../../../engine/records/types';
import type { EngineCore } from '../types';

export type RoutineFrame = Extract<
  StreamFrame,
  { type: 'routine' | 'routine.deleted' | 'routine.run' }
>;

type Routines = Pick<EngineCore, 'routines' | 'runs'>;

/** Applies a change of a routine or of one of its runs. */
export function applyRoutineFrame({ routines, runs }: Routines, frame: RoutineFrame): Routines {
  switch (frame.type) {
    case 'routine': {
      const { routine } = frame;
      // A changed routine moves to the end: with a, b and c, a frame for b gives a, c, b.
      return { routines: [...routines.filter(({ id }) => id !== routine.id), routine], runs };
    }
    case 'routine.deleted':
      return { routines: routines.filter(({ id }) => id !== frame.routineId), runs };
    case 'routine.run':
      // The newest report goes first and replaces an earlier one of the same run.
      return { routines, runs: [frame.run, ...runs.filter(({ id }) => id !== frame.run.id)] };
  }
}
