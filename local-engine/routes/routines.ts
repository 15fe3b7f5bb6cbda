import { Hono } from 'hono';
import { findCronError } from '../../src/engine/parseCron';
import { ApiError } from '../base/http/apiError';
import { type Input, readInput } from '../base/http/input';
import { isTimeZone, timeZoneOf } from '../base/texts/timeZone';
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
import { nextRunAfter, type Schedule } from '../workspaces/routines/schedule';
import { readSentFields } from '../workspaces/settings/settingsInput';

const KINDS = ['once', 'daily', 'weekly', 'interval', 'cron'] as const;

const createScheduleError = (field: string, text: string) =>
  new ApiError(400, 'bad_schedule', text, field);

function readSchedule(w: Workspace, input: Input): Schedule {
  const type = input.oneOf('type', KINDS);
  const schedule = { ...input.fields };
  if (type === 'cron') {
    const fault = findCronError(input.text('expression'));
    if (fault) throw createScheduleError('expression', fault);
    if (!isTimeZone(input.optionalText('timeZone') ?? 'UTC')) {
      throw createScheduleError('timeZone', 'This time zone does not exist.');
    }
  }
  if (type === 'interval') {
    input.number('everyMinutes', 5, 1440);
    // If the client's clock is fast, an anchor in the future would start the first run at once.
    schedule.anchorAt = Math.min(input.number('anchorAt'), w.clock.now());
    const part = ['window', 'endsAt', 'weekdays'].find((field) => input.has(field));
    if (part)
      throw createScheduleError(part, 'An interval cannot be limited here. Use a cron expression.');
  }
  if (nextRunAfter(schedule, w.clock.now(), timeZoneOf(w)) === null) {
    throw createScheduleError('schedule', 'This schedule has no time in the future.');
  }
  return schedule;
}

const readFields = (w: Workspace, input: Input): Partial<RoutineFields> =>
  readSentFields<RoutineFields>(input, {
    name: (field) => input.text(field, { max: 120 }).trim(),
    prompt: (field) => input.text(field, { max: 20_000 }).trim(),
    botId: (field) => requireBot(w, input.text(field)).id,
    schedule: (field) => readSchedule(w, input.record(field)),
  });

export const routines = new Hono<ApiEnv>()
  .get('/routines', (c) => {
    const w = c.var.workspace;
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
      schedule: readSchedule(w, input.record('schedule')),
      isEnabled: input.optionalFlag('enabled') ?? true,
    });
    return c.json({ routine: describeRoutine(routine) }, 201);
  })
  .patch('/routines/:id', async (c) => {
    const w = c.var.workspace;
    const { id } = requireRoutine(w, c.req.param('id'));
    const input = await readInput(c);
    const change = readFields(w, input);
    const isEnabled = input.optionalFlag('enabled');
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
