import { Hono } from 'hono';
import { readInput } from '../base/http/input';
import type { ApiEnv } from '../context';
import { detectSetup, importSetup } from '../importing/setup/importSetup';

/** Skills and MCP servers that other assistants use on this computer. */
export const setupImport = new Hono<ApiEnv>()
  .get('/setup-import', async (c) => c.json(await detectSetup(c.var.workspace)))
  .post('/setup-import', async (c) => {
    const input = await readInput(c);
    const selection = { skills: input.flag('skills'), tools: input.flag('tools') };
    return c.json(await importSetup(c.var.workspace, selection));
  })
  // The client asks whether there is a connector to Grok. This engine has none.
  .get('/setup-import/grok/connector', (c) => c.json({ available: false }));
