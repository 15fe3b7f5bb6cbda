/*
 * Reduces the automations and their runs to one status and shows it as a dot. The selector in
 * `RunsDot` returns a plain string, so new runs that leave the status unchanged yield an equal
 * value.
 */
import { routineRunTime } from '../../../bots/automations/runs';
import type { Routine, RoutineRun } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { useStore } from '../../kit/useStore';
import { useWorkspace } from '../../screens/useWorkspace';

export type RoutinesStatus = 'none' | 'idle' | 'active' | 'error';

const failed = ['failed', 'missed'];
/**
 * A status in neither list, such as 'success', counts as idle.
 */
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
    // Keeps the latest run of each automation, whatever the order of `runs`; on equal times the
    // earlier entry stays. A success at 5 thus hides a failure at 1.
    if (!known || routineRunTime(run) > routineRunTime(known)) last.set(run.routineId, run);
  }
  // Starts from the automations, so runs of an unknown one are ignored. An automation without runs
  // matches neither list.
  const statuses = routines.map(({ id }) => last.get(id)?.status ?? '');
  if (statuses.some((status) => failed.includes(status))) return 'error';
  return statuses.some((status) => underWay.includes(status)) ? 'active' : 'idle';
}

/** A dot that shows that an automation is running or has failed. */
export function RunsDot({ className }: { className: string }) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const status = useStore(engine, (state) => routinesStatusRollup(state.routines, state.runs));
  if (status !== 'active' && status !== 'error') return null;
  return (
    <span
      className={className}
      data-dot578={status}
      role="img"
      aria-label={status === 'error' ? t('Запуск не удался') : t('Идёт запуск')}
    />
  );
}
