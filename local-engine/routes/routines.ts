import { Hono } from 'hono';
import { findCronFault } from '../../src/engine/parseCron';
import { type Input, readInput } from '../base/http/input';
import { Refusal } from '../base/http/refusal';
import { isTimeZone, timeZoneOf } from '../base/words/timeZone';
import { runRoutine } from '../bot/runs/routineRuns';
import type { ApiEnv, Workspace } from '../context';
import { findBot } from '../homes/bots/bots';
import {
  changeRoutine,
  createRoutine,
  deleteRoutine,
  describeRoutine,
  findRoutine,
  listRoutines,
  listRuns,
  type RoutineFields,
  sayRun,
} from '../homes/routines/routines';
import { nextRunAfter, type Schedule } from '../homes/routines/schedule';
import { readSent } from '../homes/settings/settingsInput';

const KINDS = ['once', 'daily', 'weekly', 'interval', 'cron'] as const;

const bad = (field: string, text: string) => new Refusal(400, 'bad_schedule', text, field);

function readSchedule(w: Workspace, input: Input): Schedule {
  const type = input.oneOf('type', KINDS);
  const schedule = { ...input.fields };
  if (type === 'cron') {
    const fault = findCronFault(input.text('expression'));
    if (fault) throw bad('expression', fault);
    if (!isTimeZone(input.optionalText('timeZone') ?? 'UTC')) {
      throw bad('timeZone', 'This time zone does not exist.');
    }
  }
  if (type === 'interval') {
    input.number('everyMinutes', 5, 1440);
    // A clock that is fast would let the first run begin at once.
    schedule.anchorAt = Math.min(input.number('anchorAt'), w.clock.now());
    const part = ['window', 'endsAt', 'weekdays'].find((field) => input.has(field));
    if (part) throw bad(part, 'An interval cannot be limited here. Use a cron expression.');
  }
  if (nextRunAfter(schedule, w.clock.now(), timeZoneOf(w)) === null) {
    throw bad('schedule', 'This schedule has no time to come.');
  }
  return schedule;
}

const readFields = (w: Workspace, input: Input): Partial<RoutineFields> =>
  readSent<RoutineFields>(input, {
    name: (field) => input.text(field, { max: 120 }).trim(),
    prompt: (field) => input.text(field, { max: 20_000 }).trim(),
    botId: (field) => findBot(w, input.text(field)).id,
    schedule: (field) => readSchedule(w, input.record(field)),
  });

export const routines = new Hono<ApiEnv>()
  .get('/routines', (c) => {
    const w = c.var.workspace;
    const runs = listRuns(w, Number(c.req.query('since')) || 0).map((run) => sayRun(w, run));
    return c.json({ routines: listRoutines(w).map(describeRoutine), runs });
  })
  .post('/routines', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const routine = createRoutine(w, {
      name: input.text('name', { max: 120 }).trim(),
      prompt: input.text('prompt', { max: 20_000 }).trim(),
      botId: findBot(w, input.text('botId')).id,
      schedule: readSchedule(w, input.record('schedule')),
      isEnabled: input.optionalFlag('enabled') ?? true,
    });
    return c.json({ routine: describeRoutine(routine) }, 201);
  })
  .patch('/routines/:id', async (c) => {
    const w = c.var.workspace;
    const { id } = findRoutine(w, c.req.param('id'));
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
    deleteRoutine(w, findRoutine(w, c.req.param('id')).id);
    return c.json({ ok: true });
  })
  .post('/routines/:id/run', (c) => {
    const w = c.var.workspace;
    return c.json({ run: runRoutine(w, findRoutine(w, c.req.param('id'))) });
  });
