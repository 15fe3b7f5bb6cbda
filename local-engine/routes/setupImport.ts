import { Hono } from 'hono';
import { readInput } from '../base/http/input';
import type { ApiEnv } from '../context';
import { bringSetup, lookForSetup } from '../importing/setup/bringSetup';

/** What other assistants on this computer work with. */
export const setupImport = new Hono<ApiEnv>()
  .get('/setup-import', async (c) => c.json(await lookForSetup(c.var.workspace)))
  .post('/setup-import', async (c) => {
    const input = await readInput(c);
    const wants = { skills: input.flag('skills'), tools: input.flag('tools') };
    return c.json(await bringSetup(c.var.workspace, wants));
  })
  // No app of that name hands anything over to this engine.
  .get('/setup-import/grok/connector', (c) => c.json({ available: false }));
