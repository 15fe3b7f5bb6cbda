/*
 * Selects the latest runs of a routine and translates run records into labels, tones and notes for
 * display. The order rests on routineRunTime, and lastRunOf goes through recentRunsOf, so the last
 * run and the head of the history are the same record.
 */
import type { RoutineRun } from '../../engine/records/types';
import type { PillTone } from '../../shell/kit/Pill';

/** Returns the time of the run's latest change. */
export const routineRunTime = ({ finishedAt, startedAt, scheduledFor }: RoutineRun): number =>
  finishedAt ?? startedAt ?? scheduledFor;

/** Returns the latest runs of a routine, newest first. */
export const recentRunsOf = (runs: RoutineRun[], routineId: string, count = 5): RoutineRun[] =>
  runs
    .filter((run) => run.routineId === routineId)
    .sort((one, other) => routineRunTime(other) - routineRunTime(one))
    .slice(0, count);

/**
 * Undefined for a routine without runs, as the list is then empty.
 */
export const lastRunOf = (runs: RoutineRun[], routineId: string): RoutineRun | undefined =>
  recentRunsOf(runs, routineId, 1)[0];

interface RunStatus {
  label: string;
  /**
   * Becomes the ending of a CSS class in the routine row, while pill is a tone of the Pill
   * component.
   */
  tone: 'ok' | 'bad' | 'muted' | 'wait' | 'run';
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

/**
 * Also the answer for any status that the map does not know.
 */
const runningStatus: RunStatus = { label: 'В работе', tone: 'run', pill: 'brass' };

export const getRunStatus = ({ status }: RoutineRun): RunStatus =>
  statuses.get(status) ?? runningStatus;

/** Returns the result of a run, its error, or what it waits for. */
export const getRunNote = ({ attention, error, output }: RoutineRun): string =>
  attention ?? error ?? output ?? '';
