import { Hono } from 'hono';
import { readInput } from '../base/http/input';
import {
  getEventName,
  listAppEvents,
  pollApp,
  requireAppEvent,
} from '../bot/routineRuns/appEvents';
import { startTriggeredRun } from '../bot/routineRuns/triggeredRuns';
import type { ApiEnv } from '../context';
import { requireBot } from '../workspaces/bots/bots';
import {
  addTrigger,
  listTriggers,
  requireTrigger,
  setTriggerEnabled,
} from '../workspaces/routines/appTriggers';
import { readTrigger } from '../workspaces/routines/eventStart';
import { readBotId } from './webhooks';

const TEST_TEXT = 'This is only a test: nothing has happened yet.';

export const appTriggers = new Hono<ApiEnv>()
  .get('/app-triggers', (c) => c.json({ triggers: listTriggers(c.var.workspace) }))
  .get('/app-triggers/events', (c) => {
    const w = c.var.workspace;
    requireBot(w, c.req.query('botId') ?? '');
    return c.json(listAppEvents(w));
  })
  .post('/app-triggers', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const wanted = { botId: readBotId(w, input), ...readTrigger(input) };
    requireAppEvent(w, wanted);
    const trigger = addTrigger(w, wanted, await pollApp(w, wanted));
    return c.json({ trigger }, 201);
  })
  .patch('/app-triggers/:id', async (c) => {
    const w = c.var.workspace;
    const trigger = requireTrigger(w, c.req.param('id'));
    const enabled = (await readInput(c)).flag('enabled');
    if (enabled === trigger.enabled) return c.json({ trigger });
    const snapshot = enabled ? await pollApp(w, trigger) : null;
    return c.json({ trigger: setTriggerEnabled(w, trigger.id, snapshot) });
  })
  .post('/app-triggers/:id/test', async (c) => {
    const w = c.var.workspace;
    const trigger = requireTrigger(w, c.req.param('id'));
    const event = { name: getEventName(w, trigger), text: TEST_TEXT };
    return c.json({ run: await startTriggeredRun(w, trigger, event) });
  });
