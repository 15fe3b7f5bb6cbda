import { collapseText } from '../../../src/engine/migration/text';
import { isUsableTime } from '../../../src/i18n/isUsableTime';
import { jsonFieldSql } from '../../base/database/jsonFieldSql';
import { readRecord } from '../../base/database/readRecord';
import { notFound } from '../../base/http/apiError';
import { newId } from '../../base/ids';
import { translate } from '../../base/texts/language';
import { isTimeZone, timeZoneOf } from '../../base/texts/timeZone';
import { formatLine, type TextLine } from '../../base/texts/translatableText';
import type { Workspace } from '../../context';
import { isArchived } from '../bots/bots';
import { reportRun } from './reportRun';
import { isUsableSchedule, nextRunAfter, readSchedule, type Schedule } from './schedule';

export interface Routine {
  id: string;
  accountId: string;
  botId: string;
  name: string;
  prompt: string;
  isEnabled: boolean;
  schedule: Schedule;
  /** The time zone of the times in the schedule. */
  timeZone: string;
  nextRunAt: number | null;
  /** Id of the spending cap that delays the next run. */
  heldFor: string | null;
  updatedAt: number;
}

export type RoutineFields = Pick<
  Routine,
  'botId' | 'name' | 'prompt' | 'isEnabled' | 'schedule'
> & {
  /** Only set if a stored schedule comes back. Others are in the time zone of the person. */
  timeZone?: string;
};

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
  attention?: TextLine;
  /** How many later runs were skipped while this one was running or waited for the user. */
  leftOut?: number;
  /** How many restarts of the engine have made this run start again. */
  restarts?: number;
  /** Its chat already says what the reminder is about, because the model was busy. */
  isAnnounced?: boolean;
  botId: string;
  threadId?: string;
}

interface RoutineRow extends Omit<Routine, 'isEnabled' | 'schedule' | 'timeZone'> {
  isEnabled: number;
  schedule: string;
  timeZone: string | null;
}

/** `timeZone` is that of the person, for routines without one of their own. */
const parseRoutine = (row: RoutineRow, timeZone: string): Routine => ({
  ...row,
  isEnabled: row.isEnabled === 1,
  schedule: readRecord(row.schedule),
  timeZone: row.timeZone ?? timeZone,
  nextRunAt: isUsableTime(row.nextRunAt) ? row.nextRunAt : null,
});

export const describeRoutine = ({
  isEnabled,
  accountId: _,
  heldFor,
  schedule,
  ...routine
}: Routine) => ({
  ...routine,
  // Clients format the fields of a schedule without checking them.
  schedule: isUsableSchedule(schedule) ? schedule : { type: schedule.type },
  enabled: isEnabled,
  ...(heldFor && { heldFor }),
});

export function listRoutines(w: Workspace): Routine[] {
  const timeZone = timeZoneOf(w);
  return w.db
    .all<RoutineRow>('SELECT * FROM routines WHERE accountId = ? ORDER BY rowid', w.accountId)
    .map((row) => parseRoutine(row, timeZone));
}

export function findRoutine(w: Workspace, id: string): Routine | undefined {
  const row = w.db.first<RoutineRow>(
    'SELECT * FROM routines WHERE id = ? AND accountId = ?',
    id,
    w.accountId,
  );
  return row && parseRoutine(row, timeZoneOf(w));
}

export function requireRoutine(w: Workspace, id: string): Routine {
  const routine = findRoutine(w, id);
  if (!routine) throw notFound('routine');
  return routine;
}

export function createRoutine(w: Workspace, fields: RoutineFields): Routine {
  return insertRoutine(w, { ...fields, schedule: readSchedule(fields.schedule, w.clock.now()) });
}

export function changeRoutine(w: Workspace, id: string, change: Partial<RoutineFields>): Routine {
  const schedule = change.schedule && readSchedule(change.schedule, w.clock.now());
  return updateRoutine(w, id, { ...change, ...(schedule && { schedule }) });
}

/**
 * A stored routine can have a schedule that breaks the rules, or one whose only time has passed. It
 * comes back paused then.
 */
function pauseIfUnusable<Stored extends Partial<RoutineFields>>(
  w: Workspace,
  stored: Stored,
): Stored {
  const { schedule, timeZone = timeZoneOf(w) } = stored;
  if (!schedule) return stored;
  const willRun =
    isUsableSchedule(schedule) && nextRunAfter(schedule, w.clock.now(), timeZone) !== null;
  return willRun ? stored : { ...stored, isEnabled: false };
}

/**
 * Creates a routine from a stored one. To restore a deleted one, pass its old id: it then has its
 * earlier runs again.
 */
export const copyRoutine = (w: Workspace, stored: RoutineFields, id = newId()): Routine =>
  insertRoutine(w, pauseIfUnusable(w, stored), id);

/** Gives a routine the values back that it had before a change. */
export const revertRoutine = (w: Workspace, id: string, earlier: Partial<RoutineFields>): Routine =>
  updateRoutine(w, id, pauseIfUnusable(w, earlier));

function insertRoutine(w: Workspace, fields: RoutineFields, id = newId()): Routine {
  w.db.run(
    `INSERT INTO routines
      (id, accountId, botId, name, prompt, isEnabled, schedule, timeZone, updatedAt)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    id,
    w.accountId,
    fields.botId,
    collapseText(fields.name),
    fields.prompt,
    Number(fields.isEnabled),
    JSON.stringify(fields.schedule),
    fields.timeZone ?? timeZoneOf(w),
    w.clock.now(),
  );
  return scheduleNextRun(w, id);
}

function updateRoutine(w: Workspace, id: string, change: Partial<RoutineFields>): Routine {
  const known = requireRoutine(w, id);
  const keepsTimeZone = !change.schedule && isTimeZone(known.timeZone);
  const timeZone = keepsTimeZone ? known.timeZone : timeZoneOf(w);
  const fields = { ...known, timeZone, ...change };
  w.db.run(
    `UPDATE routines SET botId = ?, name = ?, prompt = ?, isEnabled = ?, schedule = ?,
      timeZone = ?, updatedAt = ? WHERE id = ?`,
    fields.botId,
    collapseText(fields.name),
    fields.prompt,
    Number(fields.isEnabled),
    JSON.stringify(fields.schedule),
    fields.timeZone,
    w.clock.now(),
    id,
  );
  // Routines of archived bots have no next run.
  const changesPlan =
    fields.botId !== known.botId && (known.nextRunAt === null || isArchived(w, fields.botId));
  // Renaming a routine must not skip a run that is due right now.
  const isRescheduled = change.schedule || fields.isEnabled !== known.isEnabled || changesPlan;
  return isRescheduled ? scheduleNextRun(w, id) : publishRoutine(w, id);
}

/** Pauses a routine without reading its schedule. */
export function pauseRoutine(w: Workspace, id: string): Routine {
  w.db.run('UPDATE routines SET isEnabled = 0 WHERE id = ?', id);
  return setNextRun(w, id, null);
}

/** Sets the time of the next run, counted from now. Routines of archived bots do not run. */
export function scheduleNextRun(w: Workspace, id: string): Routine {
  const { isEnabled, botId, schedule, timeZone } = requireRoutine(w, id);
  const isActive = isEnabled && !isArchived(w, botId);
  return setNextRun(w, id, isActive ? nextRunAfter(schedule, w.clock.now(), timeZone) : null);
}

/**
 * Corrects what was planned or marked as missed while the clock was ahead, and plans a routine
 * that has no next run. A run that has already taken place is not repeated.
 */
export function correctNextRun(w: Workspace, id: string): void {
  const now = w.clock.now();
  const missed = w.db.all<{ scheduledFor: number }>(
    `DELETE FROM runs WHERE accountId = ? AND routineId = ? AND scheduledFor > ?
      AND ${jsonFieldSql('record', '$.status')} = 'missed' RETURNING scheduledFor`,
    w.accountId,
    id,
    now,
  );
  const { isEnabled, botId, schedule, timeZone, nextRunAt, heldFor } = requireRoutine(w, id);
  if (schedule.type === 'once' && missed.some(({ scheduledFor }) => scheduledFor === schedule.at)) {
    changeRoutine(w, id, { isEnabled: true });
    return;
  }
  if (!isEnabled || heldFor || isArchived(w, botId)) return;
  const slot = nextRunAfter(schedule, now, timeZone);
  const sql = 'SELECT 1 FROM runs WHERE accountId = ? AND routineId = ? AND scheduledFor = ?';
  const hasRun = w.db.first(sql, w.accountId, id, slot) !== undefined;
  const next = slot && hasRun ? nextRunAfter(schedule, slot, timeZone) : slot;
  if (next && (nextRunAt === null || next < nextRunAt)) setNextRun(w, id, next);
}

/**
 * Updates the next runs of all routines of a bot. Call it after the bot was archived or restored.
 */
export function rescheduleRoutines(w: Workspace, botId: string): void {
  for (const routine of listRoutines(w))
    if (routine.botId === botId) scheduleNextRun(w, routine.id);
}

/** Delays the next run until a spending cap resets. */
export const holdRoutine = (w: Workspace, id: string, cap: { id: string; resetsAt: number }) =>
  setNextRun(w, id, cap.resetsAt, cap.id);

/**
 * Makes all routines due that wait for a spending cap, because the cap may have been raised.
 * Those that still exceed it are delayed again.
 */
export const releaseHeldRoutines = ({ db, clock }: Pick<Workspace, 'db' | 'clock'>): number =>
  db.run('UPDATE routines SET nextRunAt = ? WHERE heldFor IS NOT NULL', clock.now());

function setNextRun(w: Workspace, id: string, at: number | null, heldFor: string | null = null) {
  w.db.run('UPDATE routines SET nextRunAt = ?, heldFor = ? WHERE id = ?', at, heldFor, id);
  return publishRoutine(w, id);
}

function publishRoutine(w: Workspace, id: string): Routine {
  const routine = requireRoutine(w, id);
  w.events.publish(w.accountId, { kind: 'routine', routine: describeRoutine(routine) });
  return routine;
}

export function deleteRoutine(w: Workspace, id: string): void {
  const deletedRows = w.db.run(
    'DELETE FROM routines WHERE id = ? AND accountId = ?',
    id,
    w.accountId,
  );
  if (deletedRows > 0) w.events.publish(w.accountId, { kind: 'routine.deleted', routineId: id });
}

export interface RunRow {
  id: string;
  routineId: string;
  threadId: string | null;
  record: string;
}

export const parseRun = ({ id, routineId, threadId, record }: RunRow): Run => ({
  ...JSON.parse(record),
  id,
  routineId,
  threadId: threadId ?? undefined,
});

const MAX_RUNS_PER_ROUTINE = 20;
const MAX_LISTED_RUNS = 1000;

/**
 * Returns the latest runs of each routine, so that a frequent routine does not push out the runs
 * of others. The last run of each is included however old it is. Older runs are not even read: a
 * routine has 100,000 of them after a year.
 */
export function listRuns({ db, accountId }: Workspace, since: number): Run[] {
  const routines = db.all<{ id: string }>(
    `WITH RECURSIVE found (id) AS (
        SELECT MIN(routineId) FROM runs WHERE accountId = ?1
        UNION ALL
        SELECT (SELECT MIN(routineId) FROM runs WHERE accountId = ?1 AND routineId > found.id)
          FROM found WHERE id IS NOT NULL
      ) SELECT id FROM found WHERE id IS NOT NULL`,
    accountId,
  );
  const latest = routines.flatMap(({ id }) =>
    db
      .all<RunRow & { scheduledFor: number }>(
        `SELECT * FROM runs WHERE accountId = ? AND routineId = ?
          ORDER BY scheduledFor DESC, rowid DESC LIMIT ?`,
        accountId,
        id,
        MAX_RUNS_PER_ROUTINE,
      )
      .filter(({ scheduledFor }, index) => index === 0 || scheduledFor >= since),
  );
  latest.sort((one, other) => other.scheduledFor - one.scheduledFor);
  return latest.slice(0, MAX_LISTED_RUNS).map(parseRun);
}

export function findRunOfThread(w: Workspace, threadId: string): Run | undefined {
  // Without the "+", SQLite would read all runs of the account.
  const sql = 'SELECT * FROM runs WHERE threadId = ? AND +accountId = ?';
  const row = w.db.first<RunRow>(sql, threadId, w.accountId);
  return row && parseRun(row);
}

export function findLastRun(w: Workspace, routineId: string): Run | undefined {
  const sql = `SELECT * FROM runs WHERE routineId = ? AND accountId = ?
    ORDER BY scheduledFor DESC, rowid DESC LIMIT 1`;
  const row = w.db.first<RunRow>(sql, routineId, w.accountId);
  return row && parseRun(row);
}

/** Texts of the engine about a run are stored untranslated, and translated for each reader. */
export const translateRun = (w: Workspace, run: Run): Run => ({
  ...run,
  ...(run.error && { error: translate(w, run.error) }),
  ...(run.attention && {
    attention:
      typeof run.attention === 'string'
        ? translate(w, run.attention)
        : formatLine(w, run.attention),
  }),
});

/** Stores a run, sends it to all open pages and reports a failure. */
export function saveRun(w: Workspace, run: Run): Run {
  w.db.run(
    `INSERT INTO runs (id, accountId, routineId, scheduledFor, threadId, record)
      VALUES (?, ?, ?, ?, ?, ?)
      ON CONFLICT (id) DO UPDATE SET threadId = excluded.threadId, record = excluded.record
        WHERE accountId = excluded.accountId`,
    run.id,
    w.accountId,
    run.routineId,
    run.scheduledFor,
    run.threadId ?? null,
    JSON.stringify(run),
  );
  w.events.publish(w.accountId, { kind: 'routine.run', run: { ...translateRun(w, run) } });
  reportRun(w, run);
  return run;
}

/** As many runs as the history of a routine shows keep their threads open. */
const MAX_OPEN_RUNS = 6;

/**
 * Archives the threads of earlier runs, except pinned ones, those in folders and those that were
 * used after the run. Returns their number.
 */
export const archiveEarlierRuns = (w: Workspace, routineId: string): number =>
  w.db.run(
    `UPDATE threads SET archivedAt = ?1
      WHERE archivedAt IS NULL AND accountId = ?2
        AND id IN (SELECT threadId FROM runs WHERE accountId = ?2 AND routineId = ?3
          ORDER BY scheduledFor DESC, rowid DESC LIMIT 20 OFFSET ?4)
        AND updatedAt <= (SELECT record ->> '$.finishedAt' FROM runs WHERE threadId = threads.id)
        AND record ->> '$.pinned' IS NOT 1 AND record ->> '$.projectId' IS NULL`,
    w.clock.now(),
    w.accountId,
    routineId,
    MAX_OPEN_RUNS,
  );
