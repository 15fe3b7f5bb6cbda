import { notFound } from '../../base/http/refusal';
import { newId } from '../../base/ids';
import { phrase } from '../../base/words/language';
import { timeZoneOf } from '../../base/words/timeZone';
import { type Line, sayLine } from '../../base/words/wording';
import type { Workspace } from '../../context';
import { isArchived } from '../bots/bots';
import { reportRun } from './reportRun';
import { nextRunAfter, type Schedule } from './schedule';

export interface Routine {
  id: string;
  accountId: string;
  botId: string;
  name: string;
  prompt: string;
  isEnabled: boolean;
  schedule: Schedule;
  /** Where its times of day are meant. */
  timeZone: string;
  nextRunAt: number | null;
  /** The spending cap that keeps the next run waiting. */
  heldFor: string | null;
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
  attention?: Line;
  /** How many later runs did not begin, because this one was still at work or waited for its user. */
  leftOut?: number;
  botId: string;
  threadId?: string;
}

interface RoutineRow extends Omit<Routine, 'isEnabled' | 'schedule' | 'timeZone'> {
  isEnabled: number;
  schedule: string;
  timeZone: string | null;
}

const readRoutine = (w: Workspace, row: RoutineRow): Routine => ({
  ...row,
  isEnabled: row.isEnabled === 1,
  schedule: JSON.parse(row.schedule),
  timeZone: row.timeZone ?? timeZoneOf(w),
});

export const describeRoutine = ({
  isEnabled,
  accountId: _,
  timeZone: __,
  heldFor,
  ...routine
}: Routine) => ({ ...routine, enabled: isEnabled, ...(heldFor && { heldFor }) });

export const listRoutines = (w: Workspace): Routine[] =>
  w.db
    .all<RoutineRow>('SELECT * FROM routines WHERE accountId = ? ORDER BY rowid', w.accountId)
    .map((row) => readRoutine(w, row));

export function findRoutine(w: Workspace, id: string): Routine {
  const row = w.db.first<RoutineRow>(
    'SELECT * FROM routines WHERE id = ? AND accountId = ?',
    id,
    w.accountId,
  );
  if (!row) throw notFound('routine');
  return readRoutine(w, row);
}

/** One that comes back under its id has its earlier runs again. */
export function createRoutine(w: Workspace, fields: RoutineFields, id = newId()): Routine {
  w.db.run(
    `INSERT INTO routines
      (id, accountId, botId, name, prompt, isEnabled, schedule, timeZone, updatedAt)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    id,
    w.accountId,
    fields.botId,
    fields.name,
    fields.prompt,
    Number(fields.isEnabled),
    JSON.stringify(fields.schedule),
    timeZoneOf(w),
    w.clock.now(),
  );
  return planNextRun(w, id);
}

export function changeRoutine(w: Workspace, id: string, change: Partial<RoutineFields>): Routine {
  const known = findRoutine(w, id);
  const fields = { ...known, ...change };
  w.db.run(
    `UPDATE routines SET botId = ?, name = ?, prompt = ?, isEnabled = ?, schedule = ?,
      timeZone = ?, updatedAt = ? WHERE id = ?`,
    fields.botId,
    fields.name,
    fields.prompt,
    Number(fields.isEnabled),
    JSON.stringify(fields.schedule),
    change.schedule ? timeZoneOf(w) : known.timeZone,
    w.clock.now(),
    id,
  );
  // Another name must not cost the run that is due this very second.
  const isPlannedAnew = change.schedule || fields.isEnabled !== known.isEnabled;
  return isPlannedAnew ? planNextRun(w, id) : publishRoutine(w, id);
}

/** Sets when the routine runs next, seen from now. A bot in the archive sleeps. */
export function planNextRun(w: Workspace, id: string): Routine {
  const { isEnabled, botId, schedule, timeZone } = findRoutine(w, id);
  const isAwake = isEnabled && !isArchived(w, botId);
  return setNextRun(w, id, isAwake ? nextRunAfter(schedule, w.clock.now(), timeZone) : null);
}

/** For a bot that goes into the archive, or comes back. */
export function replanRoutines(w: Workspace, botId: string): void {
  for (const routine of listRoutines(w)) if (routine.botId === botId) planNextRun(w, routine.id);
}

/** Lets the next run wait until a spending cap counts anew. */
export const holdRoutine = (w: Workspace, id: string, cap: { id: string; resetsAt: number }) =>
  setNextRun(w, id, cap.resetsAt, cap.id);

/** Looks again at everything that waits for a cap: it may have been raised. */
export const releaseHeldRoutines = ({ db, clock }: Pick<Workspace, 'db' | 'clock'>): number =>
  db.run('UPDATE routines SET nextRunAt = ? WHERE heldFor IS NOT NULL', clock.now());

function setNextRun(w: Workspace, id: string, at: number | null, heldFor: string | null = null) {
  w.db.run('UPDATE routines SET nextRunAt = ?, heldFor = ? WHERE id = ?', at, heldFor, id);
  return publishRoutine(w, id);
}

function publishRoutine(w: Workspace, id: string): Routine {
  const routine = findRoutine(w, id);
  w.events.publish(w.accountId, { kind: 'routine', routine: describeRoutine(routine) });
  return routine;
}

export function deleteRoutine(w: Workspace, id: string): void {
  const gone = w.db.run('DELETE FROM routines WHERE id = ? AND accountId = ?', id, w.accountId);
  if (gone > 0) w.events.publish(w.accountId, { kind: 'routine.deleted', routineId: id });
}

const readRuns = (rows: { record: string }[]): Run[] =>
  rows.map(({ record }) => JSON.parse(record));

/** The latest runs of each routine, so that none that runs often pushes out those of another. The
 * last one of each comes however old it is. */
export const listRuns = (w: Workspace, since: number): Run[] =>
  readRuns(
    w.db.all(
      `SELECT record FROM runs JOIN (
          SELECT id AS listed, scheduledFor AS slot, ROW_NUMBER()
            OVER (PARTITION BY routineId ORDER BY scheduledFor DESC, rowid DESC) AS place
            FROM runs WHERE accountId = ?) ON id = listed
        WHERE place = 1 OR (place <= 20 AND slot >= ?)
        ORDER BY slot DESC LIMIT 1000`,
      w.accountId,
      since,
    ),
  );

export function findRunOfThread(w: Workspace, threadId: string): Run | undefined {
  const sql = 'SELECT record FROM runs WHERE threadId = ? AND accountId = ?';
  return readRuns(w.db.all(sql, threadId, w.accountId))[0];
}

export function findLastRun(w: Workspace, routineId: string): Run | undefined {
  const sql = `SELECT record FROM runs WHERE routineId = ? AND accountId = ?
    ORDER BY scheduledFor DESC, rowid DESC LIMIT 1`;
  return readRuns(w.db.all(sql, routineId, w.accountId))[0];
}

/** What the engine says of a run is kept as it stands in the catalogue, and read in the reader's language. */
export const sayRun = (w: Workspace, run: Run): Run => ({
  ...run,
  ...(run.error && { error: phrase(w, run.error) }),
  ...(run.attention && {
    attention:
      typeof run.attention === 'string' ? phrase(w, run.attention) : sayLine(w, run.attention),
  }),
});

/** Stores how a run stands and tells every open page. */
export function saveRun(w: Workspace, run: Run): Run {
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
  w.events.publish(w.accountId, { kind: 'routine.run', run: { ...sayRun(w, run) } });
  reportRun(w, run);
  return run;
}

/** How many runs of a routine stay among the open threads of its bot: those that its history shows. */
const OPEN_RUNS = 6;

/** Puts the threads of earlier runs away, except those that somebody went on using. Gives how many
 * there were. */
export const archiveEarlierRuns = (w: Workspace, routineId: string): number =>
  w.db.run(
    `UPDATE threads SET archivedAt = ?
      WHERE archivedAt IS NULL AND accountId = ?
        AND id IN (SELECT threadId FROM runs WHERE routineId = ?
          ORDER BY scheduledFor DESC, rowid DESC LIMIT 20 OFFSET ?)
        AND updatedAt <= (SELECT record ->> '$.finishedAt' FROM runs WHERE threadId = threads.id)
        AND record ->> '$.pinned' IS NOT 1 AND record ->> '$.projectId' IS NULL`,
    w.clock.now(),
    w.accountId,
    routineId,
    OPEN_RUNS,
  );
