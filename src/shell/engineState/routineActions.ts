/*
 * Switches routines on or off and starts runs, and writes the outcome into the store. Both actions
 * go through one wrapper, which marks the routine as busy, turns a failure into a notice and
 * clears the mark. The engine's answer is applied only after it arrives, so a failed request
 * leaves the lists unchanged.
 */
import { runRoutine, setRoutineEnabled } from '../../engine/endpoints/routines';
import { EngineError } from '../../engine/errors';
import type { Routine, RoutineRun } from '../../engine/records/types';
import { routineErrorText } from '../../engine/routineErrorText';
import { translate } from '../../i18n/translate';
import type { EngineContext } from './types';

/**
 * Returns whether a run has started. The event stream may report this before the response to the
 * request arrives.
 */
const hasBegun = ({ startedAt }: RoutineRun) => startedAt !== undefined;

export function createRoutineActions({ api, core }: EngineContext) {
  // Errors end here as a notice, so the returned promise resolves even if the call fails.
  async function change({ id, schedule }: Routine, call: () => Promise<void>): Promise<void> {
    core.set({ routineBusy: id, notice: null });
    try {
      await call();
    } catch (error) {
      core.set({ notice: routineErrorText(error, schedule.type) });
    } finally {
      // Another routine may have taken over the mark during the call. If it reads 'other' when 'r'
      // finishes, it stays.
      core.set(({ routineBusy }) => (routineBusy === id ? { routineBusy: null } : {}));
    }
  }

  return {
    toggleRoutine: (routine: Routine): Promise<void> =>
      change(routine, async () => {
        const saved = await setRoutineEnabled(api, routine.id, !routine.enabled);
        // Throwing leads an empty answer through the same error notice as a failed request.
        if (!saved) throw new EngineError('Missing routine', 404);
        core.set(({ routines }) => ({
          routines: routines.map((other) => (other.id === saved.id ? saved : other)),
          notice: saved.enabled
            ? translate('Автоматизация включена')
            : translate('Автоматизация на паузе'),
        }));
      }),

    runRoutine: (routine: Routine): Promise<void> =>
      change(routine, async () => {
        const run = await runRoutine(api, routine.id);
        if (!run) throw new EngineError('Missing run', 404);
        // Reads the runs after the response, so a run that was reported in the meantime is found.
        core.set(({ runs }) => {
          const reported = runs.find(({ id }) => id === run.id);
          // The reported run wins only if it has a startedAt and the response has none. In all
          // other cases the response is used.
          const latest = reported && hasBegun(reported) && !hasBegun(run) ? reported : run;
          return {
            runs: [latest, ...runs.filter(({ id }) => id !== run.id)],
            notice: translate('Запуск принят. Состояние обновится само.'),
          };
        });
      }),
  };
}
