/*
 * Lets the client list, create, change, delete and start routines, which are prompts that a bot
 * runs on a schedule. Input is checked here, including that the bot exists and that a new schedule
 * still has a run ahead, before the routine store is called. Creating needs the complete set of
 * fields, while a change carries only those that were sent.
 */
import { Hono } from 'hono';
import { type Input, readInput } from '../base/http/input';
import { timeZoneOf } from '../base/texts/timeZone';
import { runRoutine } from '../bot/routineRuns/routineScheduler';
import type { ApiEnv, Workspace } from '../context';
import { requireBot } from '../workspaces/bots/bots';
import {
  changeRoutine,
  createRoutine,
  deleteRoutine,
  describeRoutine,
  listRoutines,
  listRuns,
  type RoutineFields,
  requireRoutine,
  translateRun,
} from '../workspaces/routines/routines';
import {
  createScheduleError,
  nextRunAfter,
  readSchedule,
  type Schedule,
} from '../workspaces/routines/schedule';
import { readSentFields } from '../workspaces/settings/settingsInput';

/** A schedule that a person sets must have a run ahead. */
function readFutureSchedule(w: Workspace, value: unknown): Schedule {
  // Read once, so that parsing and the search for the next run refer to the same moment.
  const now = w.clock.now();
  const schedule = readSchedule(value, now);
  if (nextRunAfter(schedule, now, timeZoneOf(w)) === null) {
    throw createScheduleError('schedule', 'This schedule has no time in the future.');
  }
  return schedule;
}

/**
 * Holds one reader per field that can be changed. `enabled` is missing here because the patch
 * route must compare it with the stored state.
 */
const readFields = (w: Workspace, input: Input): Partial<RoutineFields> =>
  readSentFields<RoutineFields>(input, {
    name: (field) => input.text(field, { max: 120 }).trim(),
    prompt: (field) => input.text(field, { max: 20_000 }).trim(),
    botId: (field) => requireBot(w, input.text(field)).id,
    schedule: (field) => readFutureSchedule(w, input.record(field).fields),
  });

export const routines = new Hono<ApiEnv>()
  .get('/routines', (c) => {
    const w = c.var.workspace;
    // Without a usable `since`, the value is 0.
    const runs = listRuns(w, Number(c.req.query('since')) || 0).map((run) => translateRun(w, run));
    return c.json({ routines: listRoutines(w).map(describeRoutine), runs });
  })
  .post('/routines', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const routine = createRoutine(w, {
      name: input.text('name', { max: 120 }).trim(),
      prompt: input.text('prompt', { max: 20_000 }).trim(),
      botId: requireBot(w, input.text('botId')).id,
      schedule: readFutureSchedule(w, input.record('schedule').fields),
      isEnabled: input.optionalFlag('enabled') ?? true,
    });
    return c.json({ routine: describeRoutine(routine) }, 201);
  })
  .patch('/routines/:id', async (c) => {
    const w = c.var.workspace;
    const { id, schedule, isEnabled: wasEnabled } = requireRoutine(w, c.req.param('id'));
    const input = await readInput(c);
    const change = readFields(w, input);
    const isEnabled = input.optionalFlag('enabled');
    // A schedule sent in the same request was already checked by `readFields`. Otherwise the
    // stored one is checked: switching a routine on needs a future run, while repeating `enabled:
    // true` on an active routine needs only a readable schedule.
    if (isEnabled && !change.schedule) {
      // Earlier versions stored schedules without a check. Such a routine could not run.
      if (wasEnabled) readSchedule(schedule, w.clock.now());
      else readFutureSchedule(w, schedule);
    }
    // If `enabled` was not sent, `false` is spread, which adds no key. An explicit `isEnabled:
    // undefined` could overwrite the stored value.
    const routine = changeRoutine(w, id, {
      ...change,
      ...(isEnabled !== undefined && { isEnabled }),
    });
    return c.json({ routine: describeRoutine(routine) });
  })
  .delete('/routines/:id', (c) => {
    const w = c.var.workspace;
    deleteRoutine(w, requireRoutine(w, c.req.param('id')).id);
    return c.json({ ok: true });
  })
  .post('/routines/:id/run', (c) => {
    const w = c.var.workspace;
    return c.json({ run: runRoutine(w, requireRoutine(w, c.req.param('id'))) });
  });
