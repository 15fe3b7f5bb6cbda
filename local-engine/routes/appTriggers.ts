import { Hono } from 'hono';
import { readInput } from '../base/http/input';
import { listAppEvents, lookAtApp, nameOfEvent, needAppEvent } from '../bot/runs/appEvents';
import { startHookRun } from '../bot/runs/hookRuns';
import type { ApiEnv } from '../context';
import { findBot } from '../homes/bots/bots';
import {
  addTrigger,
  findTrigger,
  listTriggers,
  switchTrigger,
} from '../homes/routines/appTriggers';
import { readBotId } from './webhooks';

const EXAMPLE = 'This is only a test: nothing has happened yet.';

export const appTriggers = new Hono<ApiEnv>()
  .get('/app-triggers', (c) => c.json({ triggers: listTriggers(c.var.workspace) }))
  .get('/app-triggers/events', (c) => {
    const w = c.var.workspace;
    findBot(w, c.req.query('botId') ?? '');
    return c.json(listAppEvents(w));
  })
  .post('/app-triggers', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const source = {
      botId: readBotId(w, input),
      app: input.text('app'),
      event: input.text('event'),
    };
    const name = input.text('name', { max: 120 }).trim();
    const prompt = input.text('prompt', { max: 20_000 }).trim();
    needAppEvent(w, source);
    const trigger = addTrigger(w, { ...source, name, prompt }, await lookAtApp(w, source));
    return c.json({ trigger }, 201);
  })
  .patch('/app-triggers/:id', async (c) => {
    const w = c.var.workspace;
    const trigger = findTrigger(w, c.req.param('id'));
    const enabled = (await readInput(c)).flag('enabled');
    if (enabled === trigger.enabled) return c.json({ trigger });
    const look = enabled ? await lookAtApp(w, trigger) : null;
    return c.json({ trigger: switchTrigger(w, trigger.id, look) });
  })
  .post('/app-triggers/:id/test', async (c) => {
    const w = c.var.workspace;
    const trigger = findTrigger(w, c.req.param('id'));
    const happening = { name: nameOfEvent(w, trigger), text: EXAMPLE };
    return c.json({ run: await startHookRun(w, trigger, happening) });
  });
