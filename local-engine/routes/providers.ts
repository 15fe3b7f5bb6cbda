import { Hono } from 'hono';
import type { ApiEnv } from '../context';
import { readInput } from '../http/input';
import { practiceInstance } from '../vendors/models';
import { changeConfig, readConfig } from '../workspace/config';

export const providers = new Hono<ApiEnv>()
  .get('/instances', (c) => c.json({ instances: [practiceInstance], claudeSignIn: 'in-app' }))
  .get('/plan-usage', (c) =>
    c.json({ providers: [], accounts: [], checkedAt: c.var.workspace.clock.now() }),
  )
  .get('/config', (c) => c.json(readConfig(c.var.workspace)))
  .on(['PATCH', 'PUT'], '/config', async (c) => {
    changeConfig(c.var.workspace, (await readInput(c)).fields);
    return c.json(readConfig(c.var.workspace));
  });
