/*
 * Stores routines and their runs and publishes events about them to the account. Creating and
 * changing a routine work out its next run, write the row and read it back; what was read is both
 * published and returned. A run is kept as one JSON record, with a few of its fields copied into
 * columns for filtering and sorting.
 */
import type { Workspace } from '../context';
import { notFound } from '../http/refusal';
import { newId } from '../ids';
import { nextRunAfter } from './schedule';

export interface Routine {
  id: string;
  accountId: string;
  botId: string;
  name: string;
  prompt: string;
  isEnabled: boolean;
  schedule: Record<string, unknown>;
  /**
   * Null while the routine is switched off or when its schedule has no further time.
   */
  nextRunAt: number | null;
  updatedAt: number;
}

export type RoutineFields = Pick<Routine, 'botId' | 'name' | 'prompt' | 'isEnabled' | 'schedule'>;

export interface Run {
  id: string;
  routineId: string;
  routineName: string;
  status: 'queued' | 'running' | 'completed' | 'failed' | 'cancelled' | 'waiting' | 'missed';
  scheduledFor: number;
  startedAt?: number;
  finishedAt?: number;
  output?: string;
  error?: string;
  attention?: string;
  botId: string;
  threadId?: string;
}

/**
 * As the database holds it: the flag as 0 or 1, the schedule as JSON text.
 */
type RoutineRow = Omit<Routine, 'isEnabled' | 'schedule'> & { isEnabled: number; schedule: string };

const readRoutine = (row: RoutineRow): Routine => ({
  ...row,
  isEnabled: row.isEnabled === 1,
  schedule: JSON.parse(row.schedule),
});

/**
 * The form for the outside: accountId is left out and isEnabled is called enabled.
 */
export const describeRoutine = ({ isEnabled, accountId: _, ...routine }: Routine) => ({
  ...routine,
  enabled: isEnabled,
});

export const listRoutines = (w: Workspace): Routine[] =>
  w.db
    .all<RoutineRow>('SELECT * FROM routines WHERE accountId = ? ORDER BY rowid', w.accountId)
    .map(readRoutine);

export function findRoutine(w: Workspace, id: string): Routine {
  const row = w.db.first<RoutineRow>(
    'SELECT * FROM routines WHERE id = ? AND accountId = ?',
    id,
    w.accountId,
  );
  if (!row) throw notFound('routine');
  return readRoutine(row);
}

/**
 * Counted from the present moment, so changing only the name also works the time out anew.
 */
const nextRun = (w: Workspace, { isEnabled, schedule }: RoutineFields): number | null =>
  isEnabled ? nextRunAfter(schedule, w.clock.now()) : null;

export function createRoutine(w: Workspace, fields: RoutineFields): Routine {
  const id = newId();
  w.db.run(
    `INSERT INTO routines
      (id, accountId, botId, name, prompt, isEnabled, schedule, nextRunAt, updatedAt)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    id,
    w.accountId,
    fields.botId,
    fields.name,
    fields.prompt,
    Number(fields.isEnabled),
    JSON.stringify(fields.schedule),
    nextRun(w, fields),
    w.clock.now(),
  );
  return publishRoutine(w, id);
}

export function changeRoutine(w: Workspace, id: string, change: Partial<RoutineFields>): Routine {
  // findRoutine throws for a routine of another account, which is why the UPDATE can go by id
  // alone. A field that should stay must be absent from the change: a key set to undefined would
  // overwrite the stored value.
  const fields = { ...findRoutine(w, id), ...change };
  w.db.run(
    `UPDATE routines SET botId = ?, name = ?, prompt = ?, isEnabled = ?, schedule = ?,
      nextRunAt = ?, updatedAt = ? WHERE id = ?`,
    fields.botId,
    fields.name,
    fields.prompt,
    Number(fields.isEnabled),
    JSON.stringify(fields.schedule),
    nextRun(w, fields),
    w.clock.now(),
    id,
  );
  return publishRoutine(w, id);
}

function publishRoutine(w: Workspace, id: string): Routine {
  const routine = findRoutine(w, id);
  w.events.publish(w.accountId, { kind: 'routine', routine: describeRoutine(routine) });
  return routine;
}

export function deleteRoutine(w: Workspace, id: string): void {
  const gone = w.db.run('DELETE FROM routines WHERE id = ? AND accountId = ?', id, w.accountId);
  // Deleting a routine that is not there raises no error and publishes nothing.
  if (gone > 0) w.events.publish(w.accountId, { kind: 'routine.deleted', routineId: id });
}

/**
 * A run scheduled exactly at since is included. Beyond 500 runs the oldest are left out.
 */
export const listRuns = (w: Workspace, since: number): Run[] =>
  w.db
    .all<{ record: string }>(
      `SELECT record FROM runs WHERE accountId = ? AND scheduledFor >= ?
        ORDER BY scheduledFor DESC LIMIT 500`,
      w.accountId,
      since,
    )
    .map(({ record }) => JSON.parse(record));

export function findRunOfThread(w: Workspace, threadId: string): Run | undefined {
  const sql = 'SELECT record FROM runs WHERE threadId = ? AND accountId = ?';
  const row = w.db.first<{ record: string }>(sql, threadId, w.accountId);
  return row && JSON.parse(row.record);
}

/** Stores how a run stands and tells every open page. */
export function saveRun(w: Workspace, run: Run): Run {
  // Saving again under the same id updates only threadId and record, so a run can get its thread
  // later. The scheduledFor column, by which listRuns filters and sorts, keeps its first value.
  w.db.run(
    `INSERT INTO runs (id, accountId, routineId, scheduledFor, threadId, record)
      VALUES (?, ?, ?, ?, ?, ?)
      ON CONFLICT (id) DO UPDATE SET threadId = excluded.threadId, record = excluded.record`,
    run.id,
    w.accountId,
    run.routineId,
    run.scheduledFor,
    run.threadId ?? null,
    JSON.stringify(run),
  );
  // The event carries a shallow copy, so fields that the caller sets on the run afterwards do not
  // show up in it.
  w.events.publish(w.accountId, { kind: 'routine.run', run: { ...run } });
  return run;
}
