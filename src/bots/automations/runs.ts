import type { RoutineRun } from '../../engine/records/types';
import type { PillTone } from '../../shell/kit/Pill';

/** When something last happened to a run. */
export const routineRunTime = ({ finishedAt, startedAt, scheduledFor }: RoutineRun): number =>
  finishedAt ?? startedAt ?? scheduledFor;

/** The latest runs of one routine, the newest first. */
export const recentRunsOf = (runs: RoutineRun[], routineId: string, count = 5): RoutineRun[] =>
  runs
    .filter((run) => run.routineId === routineId)
    .sort((one, other) => routineRunTime(other) - routineRunTime(one))
    .slice(0, count);

export const lastRunOf = (runs: RoutineRun[], routineId: string): RoutineRun | undefined =>
  recentRunsOf(runs, routineId, 1)[0];

interface RunStatus {
  label: string;
  tone: 'ok' | 'bad' | 'muted' | 'wait' | 'run';
  /** The same on a `Pill`. */
  pill: PillTone;
}

const statuses = new Map<string, RunStatus>([
  ['completed', { label: 'Завершено', tone: 'ok', pill: 'success' }],
  ['failed', { label: 'Ошибка', tone: 'bad', pill: 'danger' }],
  ['missed', { label: 'Пропущено', tone: 'bad', pill: 'danger' }],
  ['cancelled', { label: 'Остановлено', tone: 'muted', pill: 'muted' }],
  ['waiting', { label: 'Ждёт решения', tone: 'wait', pill: 'warning' }],
  ['queued', { label: 'В очереди', tone: 'muted', pill: 'muted' }],
]);

const working: RunStatus = { label: 'В работе', tone: 'run', pill: 'brass' };

export const runStatusOf = ({ status }: RoutineRun): RunStatus => statuses.get(status) ?? working;

/** What came of a run, or what it waits for. */
export const noteOfRun = ({ attention, error, output }: RoutineRun): string =>
  attention ?? error ?? output ?? '';
